#include "media/src/convert/conversion_runner.h"

#include "media/src/convert/conversion_error.h"
#include "tests/media/convert/converting.h"

namespace
{

class ConversionRunnerTest : public Converting
{
protected:
    QString failureOf(const QString &script, uint32_t frames = 0)
    {
        try {
            conversion.run("Test", {"sh", "-c", script}, frames);
        } catch (const ConversionError &error) {
            return error.text;
        }
        return {};
    }
};

} // namespace

TEST_F(ConversionRunnerTest, TellsWhyAProgramFailed)
{
    EXPECT_EQ(conversion.run("Test", {"printf", "%s", "a \"b\" $(c)"}), "a \"b\" $(c)");
    EXPECT_EQ(failureOf("exit 1"), ": FFMPEG failed with unknown error. Exit code=1");
    EXPECT_EQ(failureOf("kill -9 $$"), "Didn't exit normally (9)");
    EXPECT_THROW(conversion.run("Test", {"/no/such program", "-i"}), ConversionError);

    conversion.longestSilenceMs = 600;
    EXPECT_EQ(failureOf("for i in 1 2 3 4; do sleep 0.3; echo; done"), "");
    EXPECT_EQ(failureOf("while :; do :; done"), "Process timed out");
    EXPECT_EQ(failureOf("echo frame=989 fps=25 >&2; exec sleep 60", 1000), "Process timed out");
    EXPECT_EQ(failureOf("echo frame=990 fps=25 >&2; exec sleep 1", 1000), "") << "it writes the file's end";
    conversion.stop();
    EXPECT_EQ(failureOf("exec sleep 60"), "Didn't exit normally (9)");
}

TEST_F(ConversionRunnerTest, FollowsTheFrames)
{
    conversion.label = "Film";
    failureOf("echo 'frame=   12 fps=8.5 q=1' >&2; sleep 0.3; echo 'x frame= 13 fps=1' >&2", 50);
    EXPECT_EQ(reports.parts, QStringList({"0/50 Film", "12/50 Film", "50/50 Film"}));
}
