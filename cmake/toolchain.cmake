# Warnings, sanitizers, and the tools that make a build quick where they are installed.
set(STAGE_SANITIZE "" CACHE STRING "Sanitizers of this build, such as address,undefined")

add_compile_options(-Wall -Wextra)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  add_compile_options(-Wno-subobject-linkage) # takes the sources of a batch for headers
endif()
add_compile_definitions(QT_NO_DEPRECATED_WARNINGS)

if(STAGE_SANITIZE)
  add_compile_options(-O1 -g1 -fno-omit-frame-pointer -fsanitize=${STAGE_SANITIZE})
  add_link_options(-fsanitize=${STAGE_SANITIZE})
  if(STAGE_SANITIZE MATCHES "undefined")
    add_compile_options(-fno-sanitize-recover=undefined)
  endif()
endif()

find_program(CCACHE ccache)
if(CCACHE)
  # With paths counted from the top folder, worktrees share what they have compiled.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold LINKER:--no-threads) # Ninja links side by side anyway
endif()
