# Read by CTest. These listen to sound in real time: beside other tests they would hear gaps.
# Or they need to know which window the user works with: those of other tests would take the keys.
set_tests_properties(
  media/playback/sound/AudioPlaybackTest.KeepsToItsRangeAndLoopsWithoutAClick
  media/playback/sound/AudioPlaybackTest.PlaysFilesOfAnyKindAtTheirPitch
  media/playback/sound/AudioStreamTest.LoopsAndJumpsWithoutAClick
  media/shell/windows/VendrelWindowTest.TheControlWindowStandsAloneWhileTheOutputIsOnAnotherScreen
  media/shell/windows/VendrelWindowTest.TheProjectorGoesOffWithoutDisturbingTheOperator
  PROPERTIES RUN_SERIAL TRUE)
