// Hides the pointer while it is over the picture of a full screen.
#pragma once

#include <QObject>

class HiddenPointer : public QObject
{
public:
    using QObject::QObject;
    ~HiddenPointer() override;

    void hide(bool on); // hides the pointer as soon as it is over the picture

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // gets the events of the output and its frame

private:
    void update();

    bool isInside = false;
    bool isWanted = false;
    bool isHidden = false;
};
