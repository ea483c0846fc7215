# tests/ mirrors the source tree. Each folder with *_test.cpp files becomes one
# test program; CTest runs every test in a process of its own, since the engine
# keeps its state in global tables.

# A console for Sceniva to follow: the engine with a dispatcher of its own. Every preset can build it.
file(GLOB console_sources CONFIGURE_DEPENDS tests/console/*.cpp)
stage_batch(console_sources)
add_executable(test_console ${console_sources}
  $<FILTER:$<TARGET_OBJECTS:engine_variants>,EXCLUDE,comms_dispatch>)
stage_compile_quickly(test_console)
target_link_libraries(test_console PRIVATE engine)

find_package(GTest QUIET)
if(NOT GTest_FOUND OR NOT STAGE_SANITIZE)
  return()
endif()
include(GoogleTest)
enable_testing()

function(stage_test_support target folder)
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/(source_tree|main)\\.cpp$")
  stage_batch(sources)
  add_library(${target} STATIC ${sources})
  stage_compile_quickly(${target})
  target_link_libraries(${target} PUBLIC ${ARGN})
endfunction()

stage_test_support(test_support tests/support engine GTest::gtest GTest::gmock)
target_sources(test_support PRIVATE tests/support/main.cpp tests/support/source_tree.cpp)
set_source_files_properties(tests/support/source_tree.cpp PROPERTIES
  COMPILE_DEFINITIONS STAGE_SOURCE_DIR="${CMAKE_SOURCE_DIR}")
stage_test_support(test_support_media tests/support/media test_support vendrel_parts Qt5::Multimedia)

function(stage_tests tree platform)
  file(GLOB_RECURSE all_tests CONFIGURE_DEPENDS tests/${tree}/*_test.cpp)
  set(folders "")
  foreach(source ${all_tests})
    get_filename_component(folder ${source} DIRECTORY)
    list(APPEND folders ${folder})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    file(RELATIVE_PATH name ${CMAKE_SOURCE_DIR}/tests ${folder})
    string(REPLACE "/" "_" target "test_${name}")
    # Not in batches: an edited test would wait for its neighbours.
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
    add_executable(${target} ${sources})
    stage_compile_quickly(${target})
    target_link_libraries(${target} PRIVATE test_support ${ARGN})
    if(NOT tree STREQUAL "media")
      add_dependencies(${target} test_console)
    endif()
    gtest_discover_tests(${target} TEST_PREFIX "${name}/" DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
      PROPERTIES TIMEOUT 300 ENVIRONMENT QT_QPA_PLATFORM=${platform})
  endforeach()
endfunction()

stage_tests(engine offscreen engine_variants)
stage_tests(sceniva xcb sceniva_parts sceniva_enginebuild)
stage_tests(media xcb vendrel_parts engine_variants test_support_media)
add_dependencies(test_engine_dmxnet play_look) # which it starts

add_executable(foundation_alone tests/engine/foundation/alone.cpp
  $<FILTER:$<TARGET_OBJECTS:engine>,INCLUDE,/engine_foundation_>)
target_link_libraries(foundation_alone PRIVATE Qt5::Widgets)
target_include_directories(foundation_alone PRIVATE ${CMAKE_SOURCE_DIR})
add_dependencies(test_engine_foundation_tables foundation_alone) # linking it is the test

add_dependencies(test_media_shell vendrel) # which it starts, and closes
add_custom_target(sample_media COMMAND ${CMAKE_SOURCE_DIR}/tools/make-media VERBATIM)
add_dependencies(vendrel_parts sample_media) # its tests play them: data/user/show/media
target_link_libraries(test_media_shell PRIVATE X11)
set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_CURRENT_LIST_DIR}/tests_alone.cmake)

# Each NAME_fuzz.cpp of tests/fuzz feeds changed packets or files to one reader, starting from what stands in
# corpus/NAME. The fuzz preset builds them with clang's own fuzzer, to let one run for as long as you like:
#   build/fuzz/bin/fuzz_sacn tests/fuzz/corpus/sacn
add_library(fuzz_mutator OBJECT EXCLUDE_FROM_ALL tests/fuzz/mutator.cpp)
target_link_libraries(fuzz_mutator PRIVATE engine)
file(GLOB fuzz_sources CONFIGURE_DEPENDS tests/fuzz/*_fuzz.cpp)
foreach(source ${fuzz_sources})
  get_filename_component(name ${source} NAME_WE)
  string(REPLACE "_fuzz" "" name ${name})
  set(corpus ${CMAKE_SOURCE_DIR}/tests/fuzz/corpus/${name})
  add_executable(fuzz_${name} ${source} tests/support/source_tree.cpp)
  stage_compile_quickly(fuzz_${name})
  if(name MATCHES "^sceniva")
    target_link_libraries(fuzz_${name} PRIVATE sceniva_parts sceniva_enginebuild)
  else()
    target_link_libraries(fuzz_${name} PRIVATE engine_variants)
  endif()
  if(STAGE_SANITIZE MATCHES "fuzzer")
    target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
  else()
    target_link_libraries(fuzz_${name} PRIVATE fuzz_mutator)
    add_test(NAME fuzz/${name} COMMAND fuzz_${name} ${corpus} 3)
  endif()
endforeach()
