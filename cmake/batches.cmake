# Most of a source's compile time goes into Qt's headers, so the sources of a folder are compiled together, up
# to eight at a time. Every preset makes the same batches: a clash of file-local names shows in all of them.
#
# CMake's own unity builds would include by absolute path, and no worktree could use another's ccache.
set(STAGE_BATCH_SIZE 8)

# Replaces the .cpp files of a list by their batches.
function(stage_batch list_name)
  set(result ${${list_name}})
  set(sources ${result})
  list(FILTER result EXCLUDE REGEX "\\.cpp$")
  list(FILTER sources INCLUDE REGEX "\\.cpp$")
  list(SORT sources)
  set(batches "")
  foreach(source ${sources})
    # X11's macros would spoil the sources behind it, and moc looks for its includes only in real sources.
    file(STRINGS ${source} loner REGEX "^#include (<X11/|.*\\.moc\")")
    if(loner)
      list(APPEND result ${source})
      continue()
    endif()
    file(RELATIVE_PATH source ${CMAKE_SOURCE_DIR} ${source})
    get_filename_component(folder ${source} DIRECTORY)
    string(REPLACE "/" "_" folder ${folder})
    list(LENGTH in_${folder} count)
    list(APPEND in_${folder} ${source})
    math(EXPR number "${count} / ${STAGE_BATCH_SIZE}")
    list(APPEND batches ${folder}_${number})
    string(APPEND text_${folder}_${number} "#include \"${source}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES batches)
  foreach(batch ${batches})
    set(path ${CMAKE_BINARY_DIR}/batches/${batch}.cpp)
    file(CONFIGURE OUTPUT ${path} CONTENT "${text_${batch}}") # left alone when it is the same
    set_source_files_properties(${path} PROPERTIES SKIP_AUTOMOC ON)
    list(APPEND result ${path})
  endforeach()
  set(${list_name} ${result} PARENT_SCOPE)
endfunction()

# For code whose own speed doesn't matter under the sanitizers: tests, tools and benches.
function(stage_compile_quickly target)
  if(STAGE_SANITIZE)
    target_compile_options(${target} PRIVATE -O0)
  endif()
endfunction()
