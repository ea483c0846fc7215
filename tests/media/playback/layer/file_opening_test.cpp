#include "media/src/playback/layer/file_opening.h"

#include "media/src/base/layer_context.h"
#include "media/src/playback/layer/deck.h"
#include "tests/support/media/clip.h"
#include "tests/support/media_files.h"

#include <QDeadlineTimer>
#include <gtest/gtest.h>

// Else whoever turns through large ones fills the memory.
TEST(FileOpening, FewPhotosAreDecodedForNobody)
{
    const ClipFolder clips;
    const QString photo = clips.make("photo.png", "-vf scale=3000:2000,noise=alls=20 -frames:v 1", 1);
    QFile::resize(photo, QFileInfo(photo).size() - 1000); // a decoder tells when it comes to the end
    std::atomic<int> opened = 0, decoded = 0;
    QObject owner;
    std::vector<std::shared_ptr<Deck>> decks;
    std::vector<std::shared_ptr<FileOpening>> openings;
    for (int i = 0; i < 20; i++) {
        Deck &deck = *decks.emplace_back(std::make_shared<Deck>(LayerContext::none()));
        QObject::connect(
            &deck.decoder, &MediaDecoder::error, &deck.decoder, [&] { decoded++; }, Qt::DirectConnection);
        QObject::connect(
            &deck.decoder, &MediaDecoder::opened, &deck.decoder, [&] { opened++; }, Qt::DirectConnection);
        deck.start("video");
        openings.push_back(std::make_shared<FileOpening>(&owner, FileOpening::File{photo, false, 0},
                                                         [](Deck *, bool, QSize) {}));
        openings.back()->offer(deck);
    }
    EXPECT_TRUE(waitFor([&] { return opened == 20; }));
    for (const auto &opening : openings)
        opening->cancel();
    for (auto &deck : decks)
        Deck::end(std::move(deck), QDeadlineTimer(60'000));
    EXPECT_LT(decoded, 16);
}
