#include "media/src/shell/windows/hd_control_dialog.h"

#include <QKeyEvent>
#include <QLabel>
#include <QMenuBar>
#include <QStatusBar>
#include <QVBoxLayout>

HdControlDialog::HdControlDialog(QWidget *parent) : QDialog(parent), menuBar(new QMenuBar(this))
{
    setObjectName("HdControlDialog");
    resize(518, 240);
    auto *logo = new QLabel(this);
    logo->setObjectName("label");
    logo->setAlignment(Qt::AlignCenter);
    logo->setStyleSheet("QLabel { background-color : black; }");
    logo->setPixmap(QPixmap(":img/Vendrel_200x58_green.png"));
    buildStatusBar();

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->setMenuBar(menuBar);
    layout->addWidget(logo);
    layout->addWidget(statusBar);

    connect(&heartTimer, &QTimer::timeout, this, &HdControlDialog::beat);
    heartTimer.start(1000);
}

void HdControlDialog::buildStatusBar()
{
    statusBar = new QStatusBar(this);
    statusBar->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    statusBar->setSizeGripEnabled(false);
    nameLabel = new QLabel(statusBar);
    statusBar->addWidget(nameLabel);
    heart = new QLabel(tr("No DMX"), statusBar);
    heart->setAlignment(Qt::AlignCenter);
    // A fixed width, so that the name doesn't move with the heart.
    heart->setMinimumWidth(heart->sizeHint().width());
    statusBar->addPermanentWidget(heart);

    normalPalette = errorPalette = statusBar->palette();
    // A red that can be read on dark grey.
    errorPalette.setColor(QPalette::WindowText, QColor(0xff, 0x70, 0x70));
}

void HdControlDialog::setNameText(const QString &text)
{
    nameLabel->setText(text);
}

void HdControlDialog::setStatus(const QString &message, bool error)
{
    statusBar->setPalette(error ? errorPalette : normalPalette);
    // The middle of a long message is left out: it starts with the problem and ends with the file's name.
    constexpr int MARGINS = 10;
    const int room = heart->x() - MARGINS;
    statusBar->showMessage(statusBar->fontMetrics().elidedText(message, Qt::ElideMiddle, room));
}

void HdControlDialog::setDmxActive(bool changed)
{
    if (changed || dmxState == Dmx::NONE)
        dmxState = changed ? Dmx::CHANGED : Dmx::SAME;
}

void HdControlDialog::beat()
{
    bigHeart = !bigHeart;
    if (dmxState == Dmx::NONE)
        heart->setText(bigHeart ? tr("No DMX") : QString());
    else
        heart->setPixmap(QPixmap(QString(":/img/%1_heart_16%2.png")
                                     .arg(bigHeart ? "big" : "small", dmxState == Dmx::CHANGED ? "g" : "")));
    dmxState = Dmx::NONE;
}

// Escape closes all dialogs but this one: closing the control window would end the show.
void HdControlDialog::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Escape)
        QDialog::keyPressEvent(event);
}
