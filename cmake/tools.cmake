# Small programs beside the two big ones: tools/user for users, tools/generate for the shipped data,
# tools/probes for builders. One file of a folder "engine", "sceniva" or "media" there is one program, linked
# with what that folder names.
#
# The tests need neither these nor the benches, so builds with sanitizers make them only for the target "extras".
add_custom_target(extras)

function(stage_extra target sources)
  add_executable(${target} ${sources})
  target_link_libraries(${target} PRIVATE ${ARGN})
  stage_compile_quickly(${target})
  add_dependencies(extras ${target})
  if(STAGE_SANITIZE)
    set_target_properties(${target} PROPERTIES EXCLUDE_FROM_ALL ON)
  endif()
endfunction()

function(stage_tools folder)
  file(GLOB tool_sources CONFIGURE_DEPENDS tools/*/${folder}/*.cpp)
  foreach(source ${tool_sources})
    get_filename_component(name ${source} NAME_WE)
    stage_extra(${name} ${source} ${ARGN})
  endforeach()
endfunction()

stage_tools(engine engine_variants)
stage_tools(sceniva sceniva_parts sceniva_enginebuild)
stage_tools(media vendrel_parts engine_variants)

# Speed is measured here and nowhere else: build/release/bin/bench. Figures of other presets mean nothing.
find_package(benchmark QUIET)
if(benchmark_FOUND)
  function(stage_bench target folder)
    file(GLOB_RECURSE bench_sources CONFIGURE_DEPENDS bench/${folder}/*.cpp)
    stage_extra(${target} "${bench_sources}" benchmark::benchmark benchmark::benchmark_main ${ARGN})
  endfunction()
  stage_bench(bench engine engine_variants)
  stage_bench(bench_sceniva sceniva sceniva_parts sceniva_enginebuild)
  stage_bench(bench_media media vendrel_parts engine_variants)
endif()
