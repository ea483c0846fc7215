// Every test program starts like the two programs do: application first, then the locale "C".
#include <QApplication>
#include <clocale>
#include <gtest/gtest.h>

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    // Listing the tests needs neither a display nor the application.
    if (testing::GTEST_FLAG(list_tests))
        return RUN_ALL_TESTS();
    QApplication app(argc, argv);
    QApplication::setApplicationName("stage-tests");
    setlocale(LC_ALL, "C");
    return RUN_ALL_TESTS();
}
