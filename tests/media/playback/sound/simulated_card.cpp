/*
 * Registers a static Qt sound plugin whose one device holds written samples in a queue until the
 * test says that time has passed. A write goes through CardBuffer to take, which fills the queue
 * of the output; SimulatedCard::play then moves samples from there to card_heard, and takeHeard
 * hands them over. The heard sound, the underrun count and the pointer to the started output are
 * globals, so every SimulatedCard in the process shares them.
 */
#include "tests/media/playback/sound/simulated_card.h"

#include <QCborArray>
#include <QCborMap>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QtPlugin>
#include <deque>
#include <functional>
#include <qaudiosystem.h>
#include <qaudiosystemplugin.h>
#include <utility>

namespace
{
// A left and a right value of 16 bits each; only the left one is kept.
constexpr int CARD_SAMPLE_BYTES = 4;
constexpr int CARD_SAMPLES_PER_MS = SimulatedCard::RATE / 1000;
constexpr int CARD_PERIOD = 20; // ms

class CardOutput;
CardOutput *card_output = nullptr; // the one that is started
std::vector<int16_t> card_heard;
// Counts falls from active to idle, not the periods of silence.
int card_underruns = 0;

class CardBuffer : public QIODevice
{
public:
    explicit CardBuffer(std::function<qint64(const char *, qint64)> take) : take(std::move(take)) {}

private:
    qint64 readData(char *, qint64) override { return 0; }
    // May report less than size when the card is full, so the writer has to keep the rest.
    qint64 writeData(const char *data, qint64 size) override { return take(data, size); }

    std::function<qint64(const char *, qint64)> take;
};

class CardOutput : public QAbstractAudioOutput
{
public:
    // Clears card_output if it points here, or SimulatedCard::play would use a deleted object.
    ~CardOutput() override { CardOutput::stop(); }

    // Plays what is queued and fills up with zeros. With 480 samples held, play(960) adds those
    // and 480 zeros, then goes idle. A queue that is emptied exactly stays active until the next
    // call finds nothing.
    void play(int samples)
    {
        for (; samples > 0 && !held.empty(); samples--, held.pop_front())
            card_heard.push_back(held.front());
        card_heard.resize(card_heard.size() + size_t(samples));
        if (samples == 0)
            return;
        // Must come before setState changes the state. Further calls while idle add zeros but
        // don't count again.
        card_underruns += now == QAudio::ActiveState;
        setState(QAudio::IdleState);
    }

    QIODevice *start() override
    {
        card_output = this;
        buffer.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
        setState(QAudio::IdleState);
        return &buffer;
    }

    // It has played on for as long as its owner has waited. The rest is cut off.
    void stop() override
    {
        // One that never started, or that a later one has replaced, must not touch the pointer of
        // the other.
        if (card_output != this)
            return;
        card_output = nullptr;
        // The real clock counts only here: 5 ms after the last write, 240 samples are heard. The
        // limit to what is held means that stopping adds no zeros and no underrun.
        if (!held.empty())
            play(int(std::min<qint64>(sinceWrite.elapsed() * CARD_SAMPLES_PER_MS, qint64(held.size()))));
        // Set directly, so stopping emits no stateChanged.
        now = QAudio::StoppedState;
    }

    int bytesFree() const override { return size - int(held.size()) * CARD_SAMPLE_BYTES; }
    int periodSize() const override { return CARD_PERIOD * CARD_SAMPLES_PER_MS * CARD_SAMPLE_BYTES; }
    void setBufferSize(int bytes) override { size = bytes; }
    int bufferSize() const override { return size; }
    QAudio::State state() const override { return now; }
    void setFormat(const QAudioFormat &format) override { chosen = format; }
    QAudioFormat format() const override { return chosen; }

    void start(QIODevice *) override {}
    void reset() override {}
    void suspend() override {}
    void resume() override {}
    void setNotifyInterval(int) override {}
    int notifyInterval() const override { return 0; }
    qint64 processedUSecs() const override { return 0; }
    qint64 elapsedUSecs() const override { return 0; }
    QAudio::Error error() const override { return QAudio::NoError; }

private:
    // Accepts no more than there is room for, and drops the right side by reading only the first
    // value of each four bytes.
    qint64 take(const char *data, qint64 bytes)
    {
        bytes = std::min<qint64>(bytes, bytesFree());
        for (qint64 at = 0; at < bytes; at += CARD_SAMPLE_BYTES)
            held.push_back(*reinterpret_cast<const int16_t *>(data + at));
        sinceWrite.start();
        setState(QAudio::ActiveState);
        return bytes;
    }

    void setState(QAudio::State next)
    {
        // The state is already the new one when the slots run, and setting the same state again
        // emits nothing.
        if (std::exchange(now, next) != next)
            emit stateChanged(next);
    }

    CardBuffer buffer{[this](const char *data, qint64 bytes) { return take(data, bytes); }};
    std::deque<int16_t> held;
    QElapsedTimer sinceWrite;
    QAudioFormat chosen;
    QAudio::State now = QAudio::StoppedState;
    // There is no room for any sample until setBufferSize is called.
    int size = 0;
};

// Agrees to any format, but take reads 16-bit stereo whatever was chosen, so tests have to ask for
// that.
class CardInfo : public QAbstractAudioDeviceInfo
{
    QString deviceName() const override { return "simulated"; }
    bool isFormatSupported(const QAudioFormat &) const override { return true; }
    QAudioFormat preferredFormat() const override { return {}; }
    QStringList supportedCodecs() override { return {}; }
    QList<int> supportedSampleRates() override { return {}; }
    QList<int> supportedChannelCounts() override { return {}; }
    QList<int> supportedSampleSizes() override { return {}; }
    QList<QAudioFormat::Endian> supportedByteOrders() override { return {}; }
    QList<QAudioFormat::SampleType> supportedSampleTypes() override { return {}; }
};

class CardPlugin : public QAudioSystemPlugin
{
    QList<QByteArray> availableDevices(QAudio::Mode) const override { return {"simulated"}; }
    QAbstractAudioInput *createInput(const QByteArray &) override { return nullptr; }
    QAbstractAudioOutput *createOutput(const QByteArray &) override { return new CardOutput; }
    QAbstractAudioDeviceInfo *createDeviceInfo(const QByteArray &, QAudio::Mode) override
    {
        return new CardInfo;
    }
};

QObject *card_plugin()
{
    static CardPlugin plugin;
    return &plugin;
}

// What moc would write for a plugin. Tests are built without it.
const char *card_plugin_description()
{
    // Qt's own numbers for these fields of the plugin data, so they can't be chosen freely.
    enum { INTERFACE = 2, CLASS_NAME, META_DATA };
    // The zeros in it are why the size is passed below: as a plain string it would end at the
    // first byte.
    constexpr char VERSIONS[] = {0, QT_VERSION_MAJOR, QT_VERSION_MINOR, 0};
    const QCborMap fields{{INTERFACE, QAudioSystemFactoryInterface_iid},
                          {CLASS_NAME, "CardPlugin"},
                          {META_DATA, QCborMap{{"Keys", QCborArray{"simulated"}}}}};
    // Static because Qt gets only a pointer, which has to stay valid. It needs no length, as a
    // CBOR map marks its own end.
    static const QByteArray bytes =
        "QTMETADATA !" + QByteArray(VERSIONS, sizeof VERSIONS) + fields.toCborValue().toCbor();
    return bytes.constData();
}
} // namespace

SimulatedCard::SimulatedCard()
{
    // Without directories to search, Qt finds no plugin files, and the static plugin is the one
    // left. Nothing undoes this or the registration later.
    QCoreApplication::setLibraryPaths({});
    qRegisterStaticPluginFunction({card_plugin, card_plugin_description});
}

void SimulatedCard::play(int milliseconds)
{
    // Time that passes while no output is started leaves no zeros in what was heard.
    if (card_output)
        card_output->play(milliseconds * CARD_SAMPLES_PER_MS);
}

std::vector<int16_t> SimulatedCard::takeHeard()
{
    return std::exchange(card_heard, {});
}

int SimulatedCard::timesRunDry() const
{
    // A total for the whole process that is never set back, so compare it with an earlier value.
    return card_underruns;
}
