// Turns the picture of one feed into DMX levels. The GUI thread sets it up and gives it pictures, and the
// "DMX Thread" sends.
#pragma once

#include "media/src/capture/output/dmx_settings.h"
#include "media/src/capture/output/show_grid.h"

#include <QObject>
#include <QPixmap>
#include <atomic>
#include <mutex>
#include <optional>

namespace ScreenCapture
{

class DMXOutputEngine : public QObject
{
    Q_OBJECT

public:
    static constexpr int FULL_INTENSITY = 100;

    explicit DMXOutputEngine(QObject *parent = nullptr);
    ~DMXOutputEngine() override;

    // Sends the levels of all engines once.
    static void outputAll();

    // Every function takes the lock by itself. Hold the lock to make several changes count as one.
    void lock() const { mutex.lock(); }
    void unlock() const { mutex.unlock(); }

    DmxSettings settings() const;
    void setSettings(const DmxSettings &wanted); // each setting is brought into its range
    QString pixelLayout() const;
    bool setPixelLayout(const QString &letters); // false, and no change, for invalid letters
    QString showFile() const;
    int gridNumber() const;
    void setShowFile(const QString &path, int number); // also reads the grid again

    int columns() const;
    int rows() const;
    int pixelCount() const;
    int pixelAddress(int x, int y) const; // 0 in the advanced set-up
    int requiredUniverses() const;
    bool canTransmit() const;
    QString message() const;

    std::atomic<bool> enabled = false;
    std::atomic<int> intensity = FULL_INTENSITY; // percent

signals:
    void messageChanged(bool error, const QString &message);

public slots:
    void loadShowfile();
    void updatePixmap(const QPixmap &p, const QRect & = {});

private:
    // A show takes long to load, so no lock is held meanwhile. The ticket tells whether the engine still
    // wants this grid.
    struct GridRequest {
        QString showFile;
        int gridNumber = 0;
        uint64_t ticket = 0;
    };
    static void loadGrid(const GridRequest &wanted);
    static std::vector<GridRequest> waitingRequests();

    void outputStep();
    bool isBlocked();
    bool hasConflict();
    bool overlaps(const DMXOutputEngine &other) const;
    bool uses(OutputType type, int universe) const;
    bool updateBufferSize();
    void sample();
    void reportSent(int sentUniverses);
    void setStatus(bool error, const QString &text);

    mutable std::recursive_mutex mutex; // guards all that follows; take the lock of the list of engines first
    DmxSettings current;
    QByteArray layout = "RGB";
    GridRequest request;
    std::optional<ShowGrid> grid; // empty until the grid is read
    QImage frame;                 // one pixel a cell
    std::vector<uint8_t> buffer;  // as many universes as can be sent
    int universes = 0;            // the number of universes that the pixels need
    bool bufferDirty = true;
    QString statusText;
};

} // namespace ScreenCapture
