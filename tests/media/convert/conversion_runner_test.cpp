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
    EXPECT_EQ(failureOf("echo 'Error closing file a.mkv: No space left on device' >&2"),
              "The output isn't complete");
    EXPECT_EQ(failureOf("echo 'a.mkv: No space left on device\nConversion failed!' >&2; exit 1"),
              ": No space left on device");
    EXPECT_EQ(failureOf("kill -9 $$"), "Didn't exit normally (9)");
    EXPECT_THROW(conversion.run("Test", {"/no/such program", "-i"}), ConversionError);
    conversion.stop();
    EXPECT_EQ(failureOf("exec sleep 100"), "Didn't exit normally (9)");
}

TEST_F(ConversionRunnerTest, EndsAProgramThatHasFallenSilent)
{
    conversion.longestSilenceMs = 300;
    EXPECT_EQ(failureOf("while :; do :; done"), "Process timed out");

    // The patience ends once the program has spoken, however long that takes.
    reports.onPart = [this](const QString &part) {
        conversion.longestSilenceMs = part.startsWith("0/") ? INT_MAX : 300;
    };
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(failureOf("sleep 0.5; echo frame=989 fps=25 >&2; exec sleep 100", 1000), "Process timed out");
    EXPECT_GE(time.elapsed(), 800) << "silence counts from its last word";
    EXPECT_EQ(failureOf("echo frame=990 fps=25 >&2; exec sleep 1", 1000), "") << "it writes the file's end";
}

TEST_F(ConversionRunnerTest, FollowsTheFrames)
{
    conversion.label = "Film";
    failureOf("echo 'frame=   12 fps=8.5 q=1' >&2; sleep 0.3; echo 'x frame= 13 fps=1' >&2", 50);
    EXPECT_EQ(reports.parts, QStringList({"0/50 Film", "12/50 Film", "50/50 Film"}));
}
