#include "engine/foundation/host/low_screen.h"

#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

namespace
{

// A QScrollArea asks for no more than 24 lines of text, however much it holds. This one asks for all.
class WholeArea : public QScrollArea
{
public:
    QSize sizeHint() const override { return widget()->sizeHint(); }
};

} // namespace

QScrollArea *scroll_where_low(QWidget *content)
{
    auto *area = new WholeArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setWidgetResizable(true);
    area->setWidget(content);
    for (QWidget *part : {content, area->viewport()})
        part->setAutoFillBackground(false); // a background would hide the frame of a page of tabs
    const QScrollBar *bar = area->verticalScrollBar();
    QObject::connect(bar, &QScrollBar::rangeChanged, area, [=](int, int last) {
        area->setMinimumWidth(content->minimumSizeHint().width() + (last ? bar->sizeHint().width() : 0));
    });
    return area;
}

void fit_to_screen(QWidget *dialog, QSize least)
{
    constexpr QSize window_frame(10, 40); // an estimate: the real size is known only once the window is there
    const QWidget *opener = dialog->parentWidget() ? dialog->parentWidget() : dialog;
    const QSize room = opener->screen()->availableSize() - window_frame;
    dialog->resize(dialog->sizeHint().expandedTo(least).boundedTo(room));
}
