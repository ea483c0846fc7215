// The frame round the output picture. Rendering runs while it is shown.
#pragma once

#include <QWidget>

class VendrelWindow : public QWidget
{
    Q_OBJECT

public:
    VendrelWindow(QWindow *output, const QRect &rect, QWidget *parent = nullptr);

    void setTitleText(const QString &text); // what follows the program's name

signals:
    void closing();
    void visibleChanged(bool visible);

protected:
    void closeEvent(QCloseEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
};
