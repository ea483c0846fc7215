# Read by CTest. These listen to sound in real time: beside other tests they would hear gaps.
set_tests_properties(
  media/playback/sound/AudioPlaybackTest.KeepsToItsRangeAndLoopsWithoutAClick
  media/playback/sound/AudioPlaybackTest.PlaysFilesOfAnyKindAtTheirPitch
  media/playback/sound/AudioStreamTest.LoopsAndJumpsWithoutAClick
  PROPERTIES RUN_SERIAL TRUE)
