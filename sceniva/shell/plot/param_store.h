// Keeps what a window's plot shows and how, while the plot comes and goes with the window's mode.
#pragma once

#include "sceniva/plot/vocabulary.h"

#include <QObject>
#include <vector>

namespace Plot
{

class Scene;
class View;

class ParamStore : public QObject
{
    Q_OBJECT

public:
    // The scene or view first takes the stored values. From then on the store follows its changes.
    void connectScene(Scene *scene);
    void connectView(View *view);
    void disconnectPlot(); // the values stay

private:
    template <typename Sender, typename Signal, typename Value>
    void follow(const Sender *sender, Signal changed, Value &kept);

    std::vector<QMetaObject::Connection> connections;
    float scaleFactor = 1;
    int hScroll = 0, vScroll = 0;
    float plotRotation = 0;
    Elevation elevation = ELEVATION_PLAN;
    Filter filter = FILTER_ALL;
    uint16_t group = 0;
    uint attachObject = 0;
    DisplayMode displayMode = DISPLAY_HEAD_NUMBERS;
    SelectMode selectMode = SELECT_NONE;
};

} // namespace Plot
