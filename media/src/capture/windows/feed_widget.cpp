/*
 * Draws the tile of a feed from the values its slots receive. Most slots store a single value and
 * call showTexts, which works out all the texts and colours again, so the order of the calls
 * doesn't matter; pictures go straight to the preview. A left click only emits feedSelected with
 * the tile's id, and the highlight changes when setSelected is called.
 */
#include "media/src/capture/windows/feed_widget.h"

#include "engine/foundation/host/desktop_session.h"
#include "media/src/capture/windows/form.h"

#include <QGridLayout>
#include <QLabel>
#include <QMouseEvent>

namespace ScreenCapture
{

static constexpr QSize TILE_PREVIEW_SIZE(100, 80);

FeedWidget::FeedWidget(QWidget *parent) : QFrame(parent)
{
    // A local Form is enough, as no text is given to it: changeEvent calls showTexts for a new
    // language.
    Form form(this, "FeedWidget");
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Dark);
    setFrameShape(QFrame::StyledPanel);
    setFrameShadow(QFrame::Raised);
    setMidLineWidth(1);

    nameLabel = form.make<QLabel>("name");
    nameLabel->setAlignment(Qt::AlignCenter);
    nameLabel->setAutoFillBackground(true);
    // Keeps a feed name that contains markup from being rendered as rich text.
    nameLabel->setTextFormat(Qt::PlainText);

    preview = form.make<QLabel>("previewWidget");
    preview->setFrameShape(QFrame::Box);
    preview->setFrameShadow(QFrame::Plain);
    preview->setLineWidth(2);
    preview->setAlignment(Qt::AlignCenter);
    preview->setAutoFillBackground(true);
    preview->setWordWrap(true);
    preview->setForegroundRole(QPalette::WindowText);
    auto *holder = form.make<QWidget>("widget");
    // Leaves exactly 100 by 80 for the picture: on each side the layout's margin takes 2 and the
    // preview's frame another 2, so 108 - 8 = 100 and 88 - 8 = 80.
    holder->setFixedSize(108, 88);
    auto *grid = new QGridLayout(holder);
    grid->setContentsMargins(2, 2, 2, 2);
    grid->addWidget(preview);

    rateLabel = form.make<QLabel>("actualFPSLabel");
    rateLabel->setForegroundRole(QPalette::Text);

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(2, 2, 2, 2);
    column->setSpacing(2);
    column->addWidget(nameLabel, 1);
    column->addWidget(holder);
    column->addWidget(rateLabel, 1);
    setFixedWidth(114);
    setSelected(false);
    showTexts();
}

void FeedWidget::showTexts()
{
    // Ids count from 0 and the display from 1, padded to two places: id 0 named "Left" gives " 1 :
    // Left". The name is put in last, so a "%1" inside it isn't replaced.
    const QString title = tr("%1 : %2").arg(feedId + 1, 2).arg(name);
    nameLabel->setText(nameLabel->fontMetrics().elidedText(title, Qt::ElideRight, TILE_PREVIEW_SIZE.width()));
    if (active && feedErrors.testFlag(Feed::ImageTooBig))
        rateLabel->setText(tr("Image too big"));
    else
        rateLabel->setText(active ? tr("Actual FPS: %1").arg(rate) : tr("Not Sending"));

    QPalette colours;
    // The message takes the place of the picture in the same label, and the next setPixmap
    // replaces it in turn. If both errors are set, the area off the screen is the one named.
    if (feedErrors.testFlag(Feed::OffScreen) || feedErrors.testFlag(Feed::NoPicture)) {
        colours.setColor(QPalette::WindowText, QColor(255, 96, 96)); // pure red is hard to read on grey
        preview->setText(feedErrors.testFlag(Feed::OffScreen) ? tr("Area is off the screen")
                         : is_wayland_session()               ? tr("No picture: this needs X11")
                                                              : tr("No picture"));
    }
    preview->setPalette(colours);
}

void FeedWidget::setPixmap(const QPixmap &pixmap, const QRect &)
{
    // Fits the picture inside the tile without distorting it: 1920 by 1080 becomes 100 by 56.
    preview->setPixmap(pixmap.scaled(TILE_PREVIEW_SIZE, Qt::KeepAspectRatio));
}

void FeedWidget::setName(const QString &str)
{
    name = str;
    showTexts();
}

void FeedWidget::setActualFPS(uint fps)
{
    rate = fps;
    showTexts();
}

void FeedWidget::setId(uint id)
{
    feedId = id;
    showTexts();
}

void FeedWidget::setIsActive(bool isActive)
{
    active = isActive;
    showTexts();
}

void FeedWidget::setErrors(Feed::Errors errors)
{
    feedErrors = errors;
    showTexts();
}

void FeedWidget::setSelected(bool b)
{
    // A selected tile gets the highlight's colours, not Base: in the dark palette that can't be told from
    // Dark.
    nameLabel->setBackgroundRole(b ? QPalette::Highlight : QPalette::Dark);
    nameLabel->setForegroundRole(b ? QPalette::HighlightedText : QPalette::Text);
}

void FeedWidget::mousePressEvent(QMouseEvent *event)
{
    // Other buttons get QFrame's usual handling, so they don't select the feed.
    if (event->button() != Qt::LeftButton)
        return QFrame::mousePressEvent(event);
    emit feedSelected(feedId);
    event->accept();
}

void FeedWidget::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::LanguageChange)
        showTexts();
    QFrame::changeEvent(event);
}

} // namespace ScreenCapture
