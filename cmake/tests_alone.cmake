# Read by CTest. These listen to sound in real time: beside other tests they would hear gaps.
set_tests_properties(
  media/playback/AudioPlaybackTest.KeepsToItsRangeAndLoopsWithoutAClick
  media/playback/AudioPlaybackTest.PlaysFilesOfAnyKindAtTheirPitch
  media/playback/AudioStreamTest.LoopsAndJumpsWithoutAClick
  PROPERTIES RUN_SERIAL TRUE)
