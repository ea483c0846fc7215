// play_frames CLIP [START [END [SPEED [FOLDER]]]]: what a layer asks for while it plays the clip, in every
// mode, and which frame it gets. With a folder the brightness of each picture is written there.
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/playback/layer/play_cursor.h"

#include <QCoreApplication>
#include <QDir>
#include <QImage>
#include <cstdio>

extern "C" {
#include <libavutil/frame.h>
}

// A mode that does not stop by itself is cut after this many steps.
static constexpr int LONGEST_RUN = 30;

// Plane 0 holds the brightness in planar YUV. QImage does not copy it, so it is saved while the
// frame still holds the memory, and the line size is passed because rows may be padded. Frame 7
// becomes 00007.png.
static void write_picture(const QString &folder, const Frame &frame)
{
    const AVFrame *picture = frame.frame.get();
    if (!folder.isEmpty() && picture)
        QImage(picture->data[0], picture->width, picture->height, picture->linesize[0],
               QImage::Format_Grayscale8)
            .save(QDir(folder).filePath(
                QStringLiteral("%1.png").arg(frame.frameNumber, 5, 10, QLatin1Char('0'))));
}

int main(int count, char **arguments)
{
    const QCoreApplication application(count, arguments);
    const QStringList words = application.arguments();
    MediaDecoder decoder{LayerContext()};
    if (words.size() < 2 || !decoder.open(words[1])) {
        fprintf(stderr, "play_frames CLIP [START [END [SPEED [FOLDER]]]]\n");
        return 1;
    }
    const MediaInfo info = decoder.info();
    printf("%s: %d x %d, %u frames, %.2f a second\n", qPrintable(info.name), info.size.width(),
           info.size.height(), info.frameCount, double(decoder.frameRate()));

    Frame got;
    // No event loop runs here, so the frame has to arrive during seekToAndGet() itself.
    QObject::connect(&decoder, &MediaDecoder::newFrame, [&](const Frame &frame) { got = frame; });
    const uint start = words.value(2, "0").toUInt();
    const uint end = words.value(3, QString::number(info.frameCount)).toUInt();
    const float speed = words.value(4, "1").toFloat();
    // BOUNCE_RESTART_UP is taken as the last mode; one added after it needs a new bound here. Each
    // mode gets a fresh cursor, so none starts where another ended.
    for (int mode = 0; mode <= int(PlayMode::BOUNCE_RESTART_UP); mode++) {
        PlayCursor cursor(info.frameCount, PlayMode(mode), start, end, speed);
        printf("%-18s", playModeName(PlayMode(mode)));
        for (int i = 0; i < LONGEST_RUN; i++) {
            // Read before advance(), so the action belongs to the frame that is asked for now.
            const FrameAction action = cursor.action();
            // Cleared so that the frame of an earlier step cannot pass for this one. If none
            // arrives, or one with another number, a question mark is printed.
            got = {};
            decoder.seekToAndGet(Frame(SequenceNumber(i), cursor.current, action, 1));
            write_picture(words.value(5), got);
            printf(" %u%s", cursor.current, got.frame && got.frameNumber == cursor.current ? "" : "?");
            if (action != FrameAction::CONTINUE)
                printf(" %s", frameActionName(action));
            if (action == FrameAction::STOP || action == FrameAction::STOP_BLACK)
                break;
            // The cursor leaves turning round to its user: a speed of 1 becomes -1 before it
            // advances, so the next step goes the other way.
            if (action == FrameAction::REVERSE)
                cursor.setSpeed(-cursor.speed);
            cursor.advance();
        }
        printf("\n");
    }
    return 0;
}
