# Warnings, sanitizers, and the tools that make a build quick where they are installed.
set(STAGE_SANITIZE "" CACHE STRING "Sanitizers of this build, such as address,undefined")

add_compile_options(-Wall -Wextra)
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
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()
