# Each program is a library of everything but its main file, so that tests and
# tools can link it, and a small executable.

file(GLOB_RECURSE SCENIVA_SOURCES CONFIGURE_DEPENDS sceniva/*.cpp sceniva/*.h)
list(FILTER SCENIVA_SOURCES EXCLUDE REGEX "/sceniva/(enginebuild/|shell/main\\.cpp)")
file(GLOB SCENIVA_RESOURCES CONFIGURE_DEPENDS resources/sceniva*.qrc)
file(GLOB_RECURSE ENGINEBUILD_SOURCES CONFIGURE_DEPENDS sceniva/enginebuild/*.cpp sceniva/enginebuild/*.h)
stage_batch(SCENIVA_SOURCES)
stage_batch(ENGINEBUILD_SOURCES)

add_library(sceniva_enginebuild OBJECT ${ENGINEBUILD_SOURCES})
target_link_libraries(sceniva_enginebuild PUBLIC engine)
add_library(sceniva_parts OBJECT ${SCENIVA_SOURCES} ${SCENIVA_RESOURCES})
target_link_libraries(sceniva_parts PUBLIC engine Qt5::OpenGL Qt5::PrintSupport Qt5::Svg OpenGL::GL PNG::PNG)
# Else moc doesn't look at a new header before an old one changes.
set_target_properties(sceniva_parts PROPERTIES AUTOGEN_TARGET_DEPENDS "${SCENIVA_SOURCES}")
add_executable(sceniva sceniva/shell/main.cpp)
target_link_libraries(sceniva PRIVATE sceniva_parts sceniva_enginebuild)

file(GLOB_RECURSE VENDREL_SOURCES CONFIGURE_DEPENDS media/src/*.cpp media/src/*.h)
list(FILTER VENDREL_SOURCES EXCLUDE REGEX "/media/src/shell/main\\.cpp")
file(GLOB VENDREL_RESOURCES CONFIGURE_DEPENDS resources/vendrel*.qrc)
stage_batch(VENDREL_SOURCES)

add_library(vendrel_parts OBJECT ${VENDREL_SOURCES} ${VENDREL_RESOURCES})
target_link_libraries(vendrel_parts PUBLIC engine Qt5::OpenGL Qt5::Multimedia PkgConfig::FFMPEG OpenGL::GL)
# By its file: no other source has to be compiled with what the target brings.
target_link_libraries(vendrel_parts PUBLIC PkgConfig::XSS $<TARGET_LINKER_FILE:Qt5::DBus>)
# Qt's sound plugins have to find these in the program: see pulse_guard.cpp and alsa_guard.cpp in
# media/src/playback/sound.
target_link_libraries(vendrel_parts PUBLIC PkgConfig::PULSE ${CMAKE_DL_LIBS})
foreach(name pa_threaded_mainloop_lock pa_threaded_mainloop_unlock pa_context_connect
    pa_context_set_state_callback pa_stream_begin_write pa_stream_write pa_stream_connect_playback snd_pcm_writei)
  target_link_options(vendrel_parts INTERFACE LINKER:--export-dynamic-symbol=${name})
endforeach()
pkg_check_modules(USB REQUIRED libusb) # 0.1, for the Dravik interface
target_link_libraries(vendrel_parts PUBLIC ${USB_LINK_LIBRARIES})
set_target_properties(vendrel_parts PROPERTIES AUTOGEN_TARGET_DEPENDS "${VENDREL_SOURCES}")
add_executable(vendrel media/src/shell/main.cpp)
target_link_libraries(vendrel PRIVATE vendrel_parts engine_variants)

# Both start the ffmpeg that stands beside them.
find_program(FFMPEG_PROGRAM ffmpeg REQUIRED)
file(MAKE_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
file(CREATE_LINK ${FFMPEG_PROGRAM} ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/ffmpeg SYMBOLIC)
