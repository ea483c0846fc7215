// Hides the pointer while it is over the picture of a full screen.
#pragma once

#include <QObject>

class HiddenPointer : public QObject
{
public:
    using QObject::QObject;
    ~HiddenPointer() override;

    void hide(bool on); // as soon as it is there

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // of the output and its frame

private:
    void update();

    bool isInside = false;
    bool isWanted = false;
    bool isHidden = false;
};
