// Every test program starts like the two programs do: application first, then the locale "C".
#include <QApplication>
#include <QTemporaryDir>
#include <clocale>
#include <gtest/gtest.h>

// Qt's platform plugins never free what they make once, so leaks say nothing here.
extern "C" const char *__asan_default_options()
{
    return "detect_leaks=0";
}

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    // Listing the tests needs neither a display nor the application.
    if (testing::GTEST_FLAG(list_tests))
        return RUN_ALL_TESTS();
    qputenv("LC_ALL", "C.UTF-8");
    // No test touches the home of who runs it, also when it has no DataDirectory.
    const QTemporaryDir home;
    if (qEnvironmentVariableIsEmpty("XAUTHORITY"))
        qputenv("XAUTHORITY", qgetenv("HOME") + "/.Xauthority");
    qputenv("HOME", home.path().toUtf8());
    for (const char *name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qunsetenv(name);
    // Compiled shaders are kept with the build instead, which saves seconds in each test that draws.
    qputenv("MESA_SHADER_CACHE_DIR", QFileInfo(argv[0]).absoluteDir().filePath("../shaders").toUtf8());
    QApplication app(argc, argv);
    QApplication::setApplicationName("stage-tests");
    setlocale(LC_ALL, "C");
    return RUN_ALL_TESTS();
}
