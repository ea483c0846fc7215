# The console engine: one library that both programs link whole. With sanitizers it is a shared one: linked into
# each of the many test programs, it would cost gigabytes and most of the time between an edit and its test.
file(GLOB_RECURSE ENGINE_SOURCES CONFIGURE_DEPENDS engine/*.cpp engine/*.h)
list(FILTER ENGINE_SOURCES EXCLUDE REGEX "/engine/variants/")
stage_batch(ENGINE_SOURCES)

set(engine_kind STATIC)
if(STAGE_SANITIZE)
  set(engine_kind SHARED)
endif()
add_library(engine ${engine_kind} ${ENGINE_SOURCES})
set_target_properties(engine PROPERTIES AUTOGEN_TARGET_DEPENDS "${ENGINE_SOURCES}" DEFINE_SYMBOL "")
target_include_directories(engine PUBLIC ${CMAKE_SOURCE_DIR})
target_link_libraries(engine PUBLIC
  Qt5::Core Qt5::Gui Qt5::Widgets Qt5::Network
  PkgConfig::ARCHIVE ZLIB::ZLIB Eigen3::Eigen Threads::Threads ${CMAKE_DL_LIBS})
# Mesa has to find this in the program: see engine/foundation/host/mutex_guard.cpp.
foreach(option undefined export-dynamic-symbol)
  target_link_options(engine INTERFACE LINKER:--${option}=pthread_mutex_destroy)
endforeach()

# The engine calls some functions that each program builds in its own way and
# leaves them undefined. Sceniva's stand in sceniva/enginebuild; Vendrel, the
# tools and the engine's tests take these. They are objects, not a library, so
# that each is linked exactly once whatever the order.
file(GLOB_RECURSE VARIANT_SOURCES CONFIGURE_DEPENDS engine/variants/*.cpp engine/variants/*.h)
# The dispatcher is an object of its own, so that the test console can leave it out.
list(FILTER VARIANT_SOURCES EXCLUDE REGEX "/comms_dispatch\\.cpp$")
stage_batch(VARIANT_SOURCES)
list(APPEND VARIANT_SOURCES engine/variants/comms_dispatch.cpp)
add_library(engine_variants OBJECT ${VARIANT_SOURCES})
target_link_libraries(engine_variants PUBLIC engine)
