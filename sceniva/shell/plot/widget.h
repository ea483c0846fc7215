// The pane of the 2D plot: a scene of the main room, its view, a tool bar, the "Plot" menu and the design
// sidebar. Controls only call the scene or the view, and show what those announce, whoever changed it.
//
//   widget.cpp          construction, and the items selected in design mode
//   widget_tools.cpp    the tool bar and the menu
#pragma once

#include "sceniva/plot/vocabulary.h"
#include "sceniva/shell/design/selected_items.h"
#include "sceniva/shell/view/window_child.h"

#include <functional>
#include <map>

class DesignSidebar;
class QComboBox;
class QFormLayout;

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

public slots:
    void setFilter(Plot::Filter filter); // shows it, with the row that picks its group or object
    void clearDataWidget();
    void loadGroupCombo();
    void populateGroupCombo();
    void loadAttachObjectCombo();
    void populateAttachObjects();
    void updateIsBrisko(bool isBrisko); // Brisko consoles have neither elements nor focusing
    void addObjectClicked();
    void showToolbar() override;
    void hideToolbar() override;

protected:
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *) override;

private:
    void connectSidebar();
    void updateSelectedObjects();
    void selectSymbols(const SelectedItems &ids, bool selected);
    void selectItems(const SelectedItems &ids);
    void deselectItems(const SelectedItems &ids);
    void selectNewItem(uint32_t id);
    void forgetSelection();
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
    DesignSidebar *const sidebar;
    SelectedItems selection; // also items without a symbol, such as the room or what the filter hides

    std::map<SelectMode, QAction *> modeActions;
    QList<QAction *> elevationActions;
    QAction *addObject = nullptr, *resetView = nullptr, *deselect = nullptr;
    QAction *fitWhole = nullptr, *fitSelected = nullptr, *resetRotation = nullptr;
    QFormLayout *filterForm = nullptr;
    QComboBox *filterCombo = nullptr;
    QPointer<QComboBox> groupCombo, attachObjectCombo; // each only while its filter is on
};

} // namespace Plot
