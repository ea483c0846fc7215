# Small programs for builders. One file of tools/engine, tools/sceniva or
# tools/media is one program, linked with what its folder names.
function(stage_tools folder)
  file(GLOB tool_sources CONFIGURE_DEPENDS tools/${folder}/*.cpp)
  foreach(source ${tool_sources})
    get_filename_component(name ${source} NAME_WE)
    add_executable(${name} ${source})
    target_link_libraries(${name} PRIVATE ${ARGN})
  endforeach()
endfunction()

stage_tools(engine engine_variants)
stage_tools(sceniva sceniva_parts sceniva_enginebuild)
stage_tools(media vendrel_parts engine_variants)

# Speed is measured here and nowhere else: build/release/bin/bench.
find_package(benchmark QUIET)
if(benchmark_FOUND AND NOT STAGE_SANITIZE)
  function(stage_bench target folder)
    file(GLOB_RECURSE bench_sources CONFIGURE_DEPENDS bench/${folder}/*.cpp)
    if(bench_sources)
      add_executable(${target} ${bench_sources})
      target_link_libraries(${target} PRIVATE benchmark::benchmark benchmark::benchmark_main ${ARGN})
    endif()
  endfunction()
  stage_bench(bench engine engine_variants)
  stage_bench(bench_sceniva sceniva sceniva_parts sceniva_enginebuild)
  stage_bench(bench_media media vendrel_parts engine_variants)
endif()
