/*
 * Checks that a photo is decoded if it is still wanted when its file is open, and not if its
 * opening is cancelled at that moment.
 */
#include "media/src/playback/layer/file_opening.h"

#include "media/src/base/layer_context.h"
#include "media/src/playback/layer/deck.h"
#include "tests/support/media/clip.h"
#include "tests/support/media_files.h"

#include <QDeadlineTimer>
#include <gtest/gtest.h>

// Else whoever turns through large ones fills the memory.
TEST(FileOpening, APhotoIsNotDecodedForNobody)
{
    const ClipFolder clips;
    const QString photo = clips.make("photo.png", "-frames:v 1", 1);
    // Half a file can still be opened but not decoded to its end. The error is thus the sign that
    // decoding was tried.
    QFile::resize(photo, QFileInfo(photo).size() / 2); // so that its decoder speaks up
    for (const bool is_wanted : {true, false}) {
        std::atomic<bool> opened = false, decoded = false;
        QObject owner;
        auto deck = std::make_shared<Deck>(LayerContext::none());
        const auto opening = std::make_shared<FileOpening>(&owner, FileOpening::File{photo, false, 0},
                                                           [](Deck *, bool, QSize) {});
        // The direct connection runs this within the signal, before the decoder goes on. A queued
        // call could cancel too late.
        const auto on_opened = [&] {
            if (!is_wanted)
                opening->cancel();
            opened = true;
        };
        QObject::connect(&deck->decoder, &MediaDecoder::opened, &deck->decoder, on_opened,
                         Qt::DirectConnection);
        QObject::connect(
            &deck->decoder, &MediaDecoder::error, &deck->decoder, [&] { decoded = true; },
            Qt::DirectConnection);
        deck->start("video");
        opening->offer(*deck);
        EXPECT_TRUE(waitFor([&] { return opened.load(); }));
        // The flag is final only when the deck has ended, so it is compared after that.
        Deck::end(std::move(deck), QDeadlineTimer(60'000)); // after what it does
        EXPECT_EQ(decoded, is_wanted);
    }
}
