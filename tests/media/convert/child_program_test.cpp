#include "media/src/convert/child_program.h"

#include <gtest/gtest.h>

#include <QDir>
#include <thread>
#include <unistd.h>

TEST(ChildProgramTest, HearsAllThatItsProgramSaysAndSaysNothingItself)
{
    ChildProgram program;
    ASSERT_EQ(program.start({"sh", "-c", "cat; pwd; seq 100000 >&2; exit 3"}, "/"), "");
    while (!program.waitForEnd(10)) {
    }
    EXPECT_EQ(program.output, "/\n");
    EXPECT_EQ(program.errorOutput.count('\n'), 100000);
    EXPECT_TRUE(program.errorOutput.endsWith("\n100000\n"));
    EXPECT_FALSE(program.hasCrashed());
    EXPECT_EQ(program.exitCode(), 3);
}

TEST(ChildProgramTest, TellsWhyItCouldNotStart)
{
    EXPECT_TRUE(ChildProgram().start({"/no/such program"}, "/").contains("No such file"));
    EXPECT_TRUE(ChildProgram().start({"true"}, "/no/such folder").contains("No such file"));
}

TEST(ChildProgramTest, HearsItsProgramWithoutStandardStreamsOfItsOwn)
{
    const int input = dup(STDIN_FILENO), output = dup(STDOUT_FILENO);
    close(STDIN_FILENO);
    close(STDOUT_FILENO);
    ChildProgram program;
    program.start({"sh", "-c", "cat; echo heard"}, "/");
    while (!program.waitForEnd(100)) {
    }
    dup2(input, STDIN_FILENO);
    dup2(output, STDOUT_FILENO);
    close(input);
    close(output);
    EXPECT_EQ(program.output, "heard\n");
}

TEST(ChildProgramTest, EndsWithTheThreadThatStartedIt)
{
    ChildProgram program;
    std::thread([&program] { program.start({"sleep", "1000"}, "/"); }).join();
    while (!program.waitForEnd(100)) {
    }
    EXPECT_TRUE(program.hasCrashed());
}
