// Asks where converted media go: a library, and a number in it for each file.
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/shell/media_slot_list.h"

#include <QDialog>
#include <QPalette>
#include <QStringList>

class MediaLibrary;
class QCheckBox;
class QLabel;
class QListWidget;
class QPlainTextEdit;
class QPushButton;

class ConvertMediaDialog : public QDialog
{
    Q_OBJECT

public:
    explicit ConvertMediaDialog(QWidget *parent);

    // Runs the dialog for these files, and gives the requests. Empty when the user cancels.
    static QList<ConversionInfo> chooseConversions(const MediaLibrary &library, const QStringList &files);

    void setMediaList(const QStringList &files);
    void setFolderName(int number, const QString &name); // the name of a library that exists

    MediaSlotList folders;
    // The numbers in the current folder: refill the list when directoryChanged comes.
    MediaSlotList files;
    QList<ConversionInfo> requests; // the result: one for each file that has a number

signals:
    void directoryChanged(int folder);

private:
    void buildFolderBox();
    void buildFileBox();
    void buildTarget();
    void connectControls();

    void listFolderFiles(const MediaLibrary &library, int folder);
    void folderChanged();
    void updateSelection();
    void updateSelectionStatus(int selected);
    QString targetFolderName() const;
    ConversionInfo makeConversionInfo(const QString &file, int element) const;
    QString outputText() const;

    QListWidget *directoryList;
    QListWidget *fileList;
    QCheckBox *keepTogether;
    QLabel *selectionStatus;
    QPlainTextEdit *directoryNameText;
    QLabel *convertLabel;
    QPlainTextEdit *outputFileText;
    QPushButton *convertButton;

    QStringList media;
    bool busy = false; // the dialog itself changes the selection
    QPalette normalPalette;
    QPalette errorPalette;
};
