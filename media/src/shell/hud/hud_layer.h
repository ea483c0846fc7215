// The status display over the output: a dark panel with a thumbnail, a level and sound meters for each layer,
// the DMX values and the position of one of them, and what the server is and does. It can also outline the
// areas of the pixel map. For the GUI thread.
#pragma once

#include "media/src/shell/player/message_list.h"
#include "media/src/render/overlays/overlay.h"
#include "media/src/render/output/pixmap_user.h"
#include "media/src/shell/timing_mode.h"

#include <QFont>
#include <QPixmap>
#include <array>

class LayerPersonality;

struct HUDLayerInfo {
    QImage thumbnail;
    float level = 0;
    PlaybackStatus status;
    bool hasAudio = false;
    float audioLeft = 0; // -1: there is no level to show
    float audioRight = 0;
    MediaMode mediaMode = MediaMode::NONE;
};

struct HUDDetailRow {
    QString text;
    unsigned ticks; // DMX reads since the value has changed
    bool valid;
};

class HUDLayer : public Overlay, public PixmapUser
{
    Q_OBJECT
    Q_INTERFACES(PixmapUser)

public:
    enum Mode { OFF, LEFT, CENTRE, RIGHT }; // the place of the panel

    explicit HUDLayer(const LayerContext &context);

    void setInfoLine(unsigned index, const QString &text);
    void setProgress(const QString &text, bool alert, const ProgressMessage &whole,
                     const ProgressMessage &part);
    void setPixmaps(const QList<PixmapArea> &areas) override { pixmapAreas = areas; }

    void updateEnabled(); // call this after a change of hudMode or showPixmapOutlines
    bool selectLayer(int index);
    void showLayerDetail(LayerPersonality &personality);
    void clearLayerDetail();
    const QList<HUDDetailRow> &detail() const { return detailRows; }
    QString statusLine(int length) const; // the time, the frame rate and the selected layer's position

    Mode hudMode = OFF;
    bool showPixmapOutlines = false;
    QString timeText;
    int frameRate = 0;

public slots:
    void setPlaybackStatus(LayerIndex index, const PlaybackStatus &status, float level);
    void setAudioLevel(LayerIndex index, bool hasAudio, float left, float right);
    void setMediaMode(LayerIndex index, MediaMode mode);
    void setThumbnail(const QImage &thumbnail, LayerIndex index);
    void setVideoMode(TimingMode mode);

protected:
    void paint(QPainter &painter) override;

private:
    static constexpr int LAYER_COUNT = LAYER_OUTPUT + 1;
    static constexpr int MARGIN = 5; // around the panel, and between its parts

    void fitFont();
    HUDLayerInfo *layerInfo(int index);
    const HUDLayerInfo *selectedMedia() const; // null unless the selected layer is a media layer with a file
    bool hasProgress() const { return progressA.total != 0 || progressB.total != 0; }
    QRect rowAt(QPoint corner) const { return {corner, QSize(textWidth, lineHeight)}; }

    QRect paintPanel(QPainter &painter) const;
    void paintDetail(QPainter &painter, QPoint at) const;
    void paintLogoAndInfo(QPainter &painter, QPoint at) const;
    void paintProgress(QPainter &painter, QPoint at) const;
    void paintStatusLine(QPainter &painter, QPoint at) const;
    void paintPosition(QPainter &painter, QPoint at, int width, const PlaybackStatus &status) const;
    void paintTestCard(QPainter &painter, QPoint at) const;
    void paintLayerBoxes(QPainter &painter, QPoint at) const;
    void paintLayerBox(QPainter &painter, const QRect &box, const HUDLayerInfo &info, bool selected) const;
    void paintVideoMode(QPainter &painter) const;
    void paintPixmapOutlines(QPainter &painter) const;

    const QPixmap testCard{":/img/SMPTE_Color_bar_160_120.png"};
    const QPixmap startMarker{":/img/YellowDown.png"};
    const QPixmap endMarker{":/img/BlueDown.png"};
    const QPixmap positionMarker{":/img/RedUp.png"};
    const QPixmap logo{":img/Vendrel_200x58_green.png"};
    const QPixmap noAudio{":/img/no_audio.png"};

    QFont font{"Courier"};
    QString headerLine;
    int lineHeight = 0;
    int textWidth = 0;
    int panelWidth = 0;
    int statusChars = 0;

    std::array<QString, 4> infoLines;
    QString detailTitle;
    QList<HUDDetailRow> detailRows;
    QString progressText;
    bool progressAlert = false;
    ProgressMessage progressA, progressB; // the progress of the whole job, and of its current part
    QList<PixmapArea> pixmapAreas;
    std::array<HUDLayerInfo, LAYER_COUNT> layers;
    int selectedLayer = LAYER_NONE;
    QString videoModeText;
};
