// Every test program starts like the two programs do: application first, then the locale "C".
#include <QApplication>
#include <clocale>
#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    // Listing the tests needs no display.
    for (int i = 1; i < argc; ++i)
        if (QByteArray(argv[i]).startsWith("--gtest_list_tests"))
            qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleTest(&argc, argv);
    QApplication app(argc, argv);
    QApplication::setApplicationName("stage-tests");
    setlocale(LC_ALL, "C");
    return RUN_ALL_TESTS();
}
