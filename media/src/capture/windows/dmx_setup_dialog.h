// The dialog for a feed's DMX output: where the pixels go, and how they lie on the channels.
#pragma once

#include "media/src/capture/windows/form.h"

#include <QDialog>
#include <memory>

class QComboBox;
class QFileDialog;
class QGroupBox;
class QLineEdit;
class QSpinBox;

namespace ScreenCapture
{
class DMXOutputEngine;
class Feed;
} // namespace ScreenCapture

class DMXSetupDialog : public QDialog
{
    Q_OBJECT

public:
    explicit DMXSetupDialog(QWidget *parent = nullptr);

    void setFeed(ScreenCapture::Feed &feed);

public slots:
    void accept() override;
    void reject() override;
    void simpleGroupChecked(bool t);
    void advancedGroupChecked(bool t);
    void browseClicked();
    void typeChanged(int i);

private:
    QGroupBox *buildOutput();
    void buildSimpleSetup();
    void buildAdvancedSetup();
    void showSettings();
    bool storeSettings();
    bool apply();

    ScreenCapture::Form ui{this, "DMXSetupDialog"};
    QComboBox *type;
    QSpinBox *universe;
    QGroupBox *simpleGroup;
    QLineEdit *fixture;
    QSpinBox *columns;
    QSpinBox *rows;
    QSpinBox *start;
    QSpinBox *spacing;
    QGroupBox *advancedGroup;
    QLineEdit *file;
    QComboBox *grid;
    QFileDialog *fileDialog = nullptr; // made when first needed, as it reads its folder at once
    std::shared_ptr<ScreenCapture::DMXOutputEngine> engine;
};
