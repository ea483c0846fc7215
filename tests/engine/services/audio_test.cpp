/*
 * Tests audio items, their marker sets, the tempo taken from beats, and the readers that get tags
 * and waveforms out of sound files. The sounds are made on the spot by ffmpeg in the audio folder
 * of the test's data directory, and a reader then opens them by name. Readers keep what they make
 * in a folder for each sound below "_bin", which lets a later reader start from those files.
 * Waveforms are made by child processes, so a test has to wait for them before it looks at state
 * or files. The last test skips the processes and hands samples straight to the code that builds
 * the records.
 */
#include <QProcess>
#include <gtest/gtest.h>

#include "engine/foundation/time/engine_tick.h"
#include "engine/services/audio/audio_input.h"
#include "engine/services/audio/audio_manager.h"
#include "engine/services/audio/audio_metadata_reader.h"
#include "engine/services/audio/audio_waveform_reader.h"
#include "engine/services/ffmpeg.h"
#include "engine/show/cues/markers.h"
#include "engine/show/cues/stacks.h"
#include "tests/support/media_files.h"

namespace
{

// Members are built before the body of the constructor runs, so the data directory is already
// there when the manager starts, although it is declared last.
struct Audio : testing::Test {
    Audio() { audio_manager_init(); }

    // The extra arguments stand between the tone and the output file, so they can set tags,
    // filters or a second input. The tone is always input 0, and the ending of the name chooses
    // the format.
    static void makeTone(const QString &name, int hertz, double seconds, const QStringList &more = {})
    {
        const QString tone = QString("aevalsrc=0.9*sin(2*PI*%1*t):s=22050:d=%2").arg(hertz).arg(seconds);
        const QStringList arguments = {"-v", "error", "-y", "-f", "lavfi", "-i", tone};
        ASSERT_EQ(QProcess::execute(ffmpeg_path(), arguments + more << audio_file_path(name)), 0);
    }
    // Returns only once the reader is idle, as the state of a run still under way would say
    // nothing about its outcome.
    static AudioWaveformReader::State read(AudioWaveformReader &reader)
    {
        reader.checkOrGenBinFiles();
        waitFor([&reader] { return !reader.isBusy(); }, 100000);
        return reader.state();
    }

    DataDirectory data;
};

TEST_F(Audio, AnItemIsFoundByItsUuidOrByTitleAndArtist)
{
    AudioManager &manager = *audio_manager();
    const QUuid one = QUuid::createUuid(), other = QUuid::createUuid();
    EXPECT_FALSE(manager.findItem({}));
    // Asking for an unknown uuid makes the item, whereas the empty uuid above gives none.
    const auto items = {manager.findItem(one), manager.findItem(other)};
    EXPECT_EQ(manager.findItem(one)->uuid(), one);
    EXPECT_EQ(manager.findItem(other)->uuid(), other);
    for (const auto &item : items) {
        item->setTitle("Song");
        item->setArtist("Band");
    }
    // With the same title and artist, both uuids lead to one item, though the manager still lists
    // two.
    EXPECT_EQ(manager.findItem(one), manager.findItem(other));
    EXPECT_EQ(manager.items().size(), 2);
}

TEST_F(Audio, NamesDoNotLeadOutOfTheAudioFolder)
{
    // "secrets.dat" lies two folders above the audio files, exactly where "../../" would lead.
    for (const char *name : {"show/audio/a.wav", "show/audio/b.wav", "show/audio/cue", "secrets.dat"})
        data.write(name, "x");
    char texts[][20] = {"a.wav", "b.wav", "cue", "gone.wav", "../../secrets.dat"};
    StackStep steps[5] = {};
    for (int i = 0; i < 5; ++i)
        steps[i].texts[2] = texts[i];
    CueStack stack = {};
    strcpy(stack.audio_file, "a.wav");
    stack.steps = steps;
    stack.step_count = 5;
    stack_table[7] = &stack;
    // "a.wav" is named by the stack and by a step but listed once. Left out are "cue", which
    // exists but has no ending, the absent "gone.wav" and the path that leaves the folder.
    EXPECT_EQ(AudioManager::usedAudioFiles(),
              (QStringList{data.path("show/audio/a.wav"), data.path("show/audio/b.wav")}));

    AudioMetadata item(QUuid::createUuid());
    item.loadFile("../../secrets.dat");
    EXPECT_EQ(item.status(), "Missing file");
    const AudioWaveformReader reader("a./../../../x.wav");
    // canonicalPath() resolves every ".." and drops the last part, so this compares the parent of
    // the item's folder, which has to be "_bin" itself.
    EXPECT_EQ(QFileInfo(reader.itemFolder).canonicalPath(), data.path("show/audio/_bin"));
}

TEST_F(Audio, MarkerSetsAreSortedByWhatTheyHold)
{
    AudioMetadata item(QUuid::createUuid());
    const auto add = [&item](int id, int type, const char *name) {
        Marker marker;
        marker.type = type;
        marker_set_table[id] = new MarkerSet(item.uuid());
        marker_set_table[id]->setMarker(1, marker);
        marker_set_table[id]->setName(name);
    };
    // Type 2 becomes the primary set and type 4 the BPM set, while "Notes" stays an ordinary one.
    // The first set is recognised by its name and removed from the table, as the last check shows.
    add(1, 0, "Old BPM Gen Markers");
    add(2, 2, "");
    add(3, 4, "");
    add(4, 0, "Notes");
    // Neither a set of another item nor an id without a set may show up in the list below.
    marker_set_table[5] = new MarkerSet(QUuid::createUuid());
    item.addMarkerSetId(9);
    EXPECT_EQ(item.primaryMarkerSet(), marker_set_table[2]);
    EXPECT_EQ(item.bpmMarkerSet(), marker_set_table[3]);
    EXPECT_TRUE(item.hasPrimaryMarkers() && item.hasBpmMarkers());
    EXPECT_EQ(item.markerSetIds(), QList<int>{4});
    EXPECT_EQ(marker_set_table[1], nullptr);
}

TEST_F(Audio, BeatsSetTheTempoOfRunningStacksThatListen)
{
    CueStack stacks[3] = {};
    // Only stack 0 qualifies: stack 1 is active but has no chase flag, and stack 2 has the flag
    // but is not active.
    for (int i = 0; i < 3; ++i) {
        stacks[i].audio_channel = 3;
        stacks[i].chase_flags = i != 1;
        playback_run[i].stack = &stacks[i];
        playback_run[i].active = i != 2;
    }
    // Ten beats, 30 ticks apart, give the period of 900. Each bit of the argument is a channel,
    // and the stacks listen to channel 3.
    for (engine_tick = 10000; engine_tick < 10300; engine_tick += 30)
        audio_beats_received(1 << 3);
    engine_tick += 3000; // silence leaves the tempo alone
    audio_beats_received(0);
    EXPECT_EQ(stacks[0].chase.period, 900u);
    EXPECT_EQ(stacks[1].chase.period + stacks[2].chase.period, 0u);
}

TEST_F(Audio, TagsAreReadButNotThoseOfAnEarlierRun)
{
    // The title holds characters with a meaning of their own in ffmpeg's metadata text, so they
    // arrive only if escapes are undone. The comment imitates the line in which ffmpeg reports a
    // length; the duration must stay 61.25 seconds, that is 61250 milliseconds.
    makeTone("a.b.flac", 440, 61.25,
             {"-metadata", "TITLE=Gr\u00fcn; A=\\B", "-metadata", "artist=The Acmes", "-metadata",
              "comment=Duration: 09:00:00.00,"});
    // Needed for its side effect: it makes the folder that the metadata reader writes to.
    const AudioWaveformReader makesTheFolder("a.b.flac");
    AudioMetadataReader reader("a.b.flac");
    int loads = 0;
    QObject::connect(&reader, &AudioMetadataReader::loadedMetadata, [&loads] { ++loads; });
    reader.readMetadata();
    EXPECT_EQ(reader.title, "Gr\u00fcn; A=\\B");
    EXPECT_EQ(reader.artist, "The Acmes");
    EXPECT_EQ(reader.duration, 61250);
    EXPECT_TRUE(data.has("show/audio/_bin/a_b.flac/a.txt"));

    // The text file of the first run is still there. With the sound gone it must not be read
    // again, so the signal stays at one.
    QFile::remove(reader.audioPath);
    reader.readMetadata();
    EXPECT_EQ(loads, 1);
}

TEST_F(Audio, TagsOfTheSoundItselfCountAndThoseOfChaptersDoNot)
{
    // In an Ogg container the tags belong to the stream, not to the file as a whole, so the reader
    // has to take them from there.
    makeTone("a.opus", 440, 1, {"-metadata", "title=AC/DC; Live: 1", "-metadata", "artist=The Acmes"});
    data.write("chapters", ";FFMETADATA1\ntitle=Book\n[CHAPTER]\nTIMEBASE=1/1\nSTART=0\nEND=1\ntitle=One\n");
    // The chapter file is input 1, and "-map_metadata 1" takes the tags from it. The file title
    // "Book" must not give way to the chapter title "One".
    makeTone("b.m4a", 440, 1, {"-i", data.path("chapters"), "-map_metadata", "1"});
    for (const auto &[name, title] : {std::pair("a.opus", "AC/DC; Live: 1"), {"b.m4a", "Book"}}) {
        const AudioWaveformReader makesTheFolder(name);
        AudioMetadataReader reader(name);
        reader.readMetadata();
        EXPECT_EQ(reader.title, title);
    }
}

TEST_F(Audio, ATonePeaksInItsBand)
{
    const struct {
        const char *name;
        int hertz;
        QByteArray Waveform::*band;
    } tones[] = {{"low.wav", 40, &Waveform::low},
                 {"mid.ogg", 600, &Waveform::mid},
                 {"high.wav", 8000, &Waveform::high}};
    for (const auto &tone : tones) {
        makeTone(tone.name, tone.hertz, 0.5);
        AudioWaveformReader reader(tone.name);
        ASSERT_EQ(read(reader), AudioWaveformReader::LOADED) << tone.name;
        const Waveform &waveform = reader.waveforms[RESOLUTION_LOW];
        // Half a second gives about 50 records, so there are 100 to the second at low resolution.
        EXPECT_NEAR(waveform.peak.size(), 50, 4);
        for (const auto band : {&Waveform::low, &Waveform::mid, &Waveform::high}) {
            const QByteArray middle = (waveform.*band).mid(20, 10);
            // Smaller values are louder, with silence at 127, so the minimum is the peak. Records
            // 20 to 29 keep clear of both ends of the tone.
            const int loudest = *std::min_element(middle.begin(), middle.end());
            EXPECT_TRUE(band == tone.band ? loudest < 35 : loudest > 115) << tone.name << ' ' << loudest;
        }
    }
}

TEST_F(Audio, ChunksAreJoinedAndKeptForTheNextReader)
{
    makeTone("a.wav", 600, 70);
    AudioWaveformReader first("a.wav"), second("a.wav");
    ASSERT_EQ(read(first), AudioWaveformReader::LOADED);
    EXPECT_EQ(first.recordCount(), 7000);
    // 20 records for each one at low resolution: 7000 become 140000.
    EXPECT_EQ(first.waveforms[RESOLUTION_HIGH].high.size(), 140000);
    EXPECT_EQ(QDir(first.itemFolder).entryList(QDir::Files).size(), 3);

    // The sound can no longer be decoded, so the second reader succeeds only if it uses the files
    // that the first one left.
    data.write("show/audio/a.wav", "no audio");
    ASSERT_EQ(read(second), AudioWaveformReader::LOADED);
    EXPECT_EQ(second.waveforms[RESOLUTION_MEDIUM].rms, first.waveforms[RESOLUTION_MEDIUM].rms);
}

TEST_F(Audio, AFileEndsWhereItsSoundDoes)
{
    // An Ogg file or a transport stream gives its last moment again and again; sound that starts late makes
    // chunks short or empty.
    const QStringList late = {"-f", "lavfi", "-i", "color=s=16x16:r=1:d=70", "-af", "asetpts=PTS+0.5/TB"};
    makeTone("a.ogg", 600, 70);
    makeTone("a.ts", 600, 70);
    makeTone("b.mkv", 600, 70, late);
    // The picture runs for 140 seconds but the sound fills only the last 10, so the waveform has
    // to cover a long stretch without any sound.
    const QStringList later = {"-f", "lavfi", "-i", "color=s=16x16:r=1:d=140", "-af", "asetpts=PTS+130/TB"};
    makeTone("c.mkv", 600, 10, later);
    for (const auto &[name, seconds] :
         {std::pair("a.ogg", 70), {"a.ts", 70}, {"b.mkv", 70}, {"c.mkv", 140}}) {
        AudioWaveformReader reader(name);
        ASSERT_EQ(read(reader), AudioWaveformReader::LOADED);
        // Allows 5 records too few up to 55 too many. That leaves room for "b.mkv", whose sound
        // starts half a second late and ends at about 7050.
        EXPECT_NEAR(reader.recordCount(), seconds * 100 + 25, 30) << name;
    }
}

TEST_F(Audio, ARunThatFailsHalfWayLeavesNoWaveform)
{
    makeTone("a.wav", 600, 70);
    AudioWaveformReader reader("a.wav");
    reader.checkOrGenBinFiles();
    // Waits for one process only. The sound is then replaced, so that a later chunk fails after
    // the first one has worked.
    reader.findChild<QProcess *>()->waitForFinished(100000); // the first chunk
    data.write("show/audio/a.wav", "no audio");
    read(reader);
    EXPECT_TRUE(reader.statusText().startsWith("Process exit code ")) << qPrintable(reader.statusText());
    // What the first chunk had already written has to go too, or a later reader might take it for
    // a result.
    EXPECT_EQ(QDir(reader.itemFolder).entryList(QDir::Files), QStringList());
}

TEST_F(Audio, ASpectrogramIsDrawn)
{
    makeTone("a.wav", 600, 1);
    AudioWaveformReader reader("a.wav");
    reader.startSpectrogram();
    reader.findChild<QProcess *>()->waitForFinished(100000);
    // An image that cannot be loaded has height 0, so this also covers a missing file.
    EXPECT_EQ(QImage(reader.binFilePath("spectro.png")).height(), 128);
}

TEST(WaveformRecords, PeaksAreHeldAndOnlyPositiveOnesCount)
{
    // 961 samples are two records of 480 and a rest of one, which still gets a record: three in
    // all, of 5 bytes each.
    std::vector<int16_t> samples(961, 0);
    std::fill_n(samples.begin() + 1, 480, INT16_MIN);
    WaveformChunk chunk;
    chunk[BAND_FULL] = QByteArray(reinterpret_cast<char *>(samples.data()), 961 * 2);
    chunk[BAND_MID] = QByteArray::fromHex("ff7f"); // one loud sample; the band runs short
    const auto records = waveform_records(chunk);
    // 7f is silence and 00 the loudest. The first byte stays 7f although half the samples are at
    // the negative limit. The fourth goes 00, 61, 78, as the single loud sample fades over the
    // next records.
    EXPECT_EQ(records[RESOLUTION_LOW].toHex(' '), "7f 7f 7f 00 7f 7f 00 7f 61 7f 7f 7f 7f 78 7f");
    // At high resolution a record takes 24 samples, so 961 of them make 40 full records and a
    // short one.
    EXPECT_EQ(records[RESOLUTION_HIGH].size(), 41 * 5);
}

} // namespace
