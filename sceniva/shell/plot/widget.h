// The pane of the 2D plot: a scene of the main room, its view, a tool bar and the "Plot" menu. Controls only
// call the scene or the view, and show what those announce, whoever changed it.
//
//   widget.cpp          construction, and the items selected in design mode
//   widget_tools.cpp    the tool bar and the menu
#pragma once

#include "sceniva/plot/vocabulary.h"
#include "sceniva/shell/view/window_child.h"

#include <functional>
#include <map>

class QComboBox;
class QFormLayout;
class QHBoxLayout;

using SelectedItems = std::vector<uint32_t>; // item ids, in the order in which they were selected

namespace Plot
{

class ParamStore;
class Scene;
class View;

class Widget : public Vis::WindowChild
{
    Q_OBJECT

public:
    explicit Widget(ParamStore *params, QWidget *parent = nullptr);
    ~Widget() override;

    Scene *scene() const { return plot; }
    View *view() const { return shown; }
    const SelectedItems &selectedObjects() const { return selection; }

signals:
    void selectedObjectsChanged(const SelectedItems &ids);

public slots:
    void setFilter(Plot::Filter filter); // shows it, with the row that picks its group or object
    void clearDataWidget();
    void loadGroupCombo();
    void populateGroupCombo();
    void loadAttachObjectCombo();
    void populateAttachObjects();
    void updateIsBrisko(bool isBrisko); // those consoles have neither elements nor focusing
    void showToolbar() override;
    void hideToolbar() override;

protected:
    void resizeEvent(QResizeEvent *) override;
    void showEvent(QShowEvent *) override;

private:
    void updateSelectedObjects();
    void refitSoon();

    QAction *makeAction(const char *icon, const char *text, const char *tip);
    void makeModeActions();
    void chooseMode(SelectMode mode);
    void showMode();
    void makeElevationActions();
    void makeViewActions();
    void makeUndoActions();
    QComboBox *makeDisplayModeCombo();
    QWidget *makeFilterForm();
    QComboBox *addDataRow(const QString &label, const std::function<void(uint)> &choose);
    QWidget *makeSliders();
    void fillToolbar();
    void makeMenu();

    Scene *const plot;
    View *const shown;
    QHBoxLayout *content = nullptr; // under the tool bar: the view
    SelectedItems selection;

    std::map<SelectMode, QAction *> modeActions;
    QList<QAction *> elevationActions;
    QAction *addObject = nullptr, *resetView = nullptr, *deselect = nullptr;
    QAction *fitWhole = nullptr, *fitSelected = nullptr, *resetRotation = nullptr;
    QFormLayout *filterForm = nullptr;
    QComboBox *filterCombo = nullptr;
    QPointer<QComboBox> groupCombo, attachObjectCombo; // each only while its filter is on
};

} // namespace Plot
