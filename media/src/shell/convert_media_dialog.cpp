/*
 * Lets the user pick a library and one number in it for each file, and turns that into conversion
 * requests. A change of the folder, the selected numbers or the folder name leads to
 * updateSelection(), which rebuilds the requests, the preview and the state of the Convert button.
 * The names in both lists come from the media library: chooseConversions() enters them once before
 * the dialog runs, and the file names again at each change of folder.
 */
#include "media/src/shell/convert_media_dialog.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScopedValueRollback>

namespace
{

// Returns the widget in its own type, so that creating, naming and placing it fit in one
// expression.
template <class Widget> Widget *place(Widget *widget, const char *name, const QRect &geometry)
{
    widget->setObjectName(name);
    widget->setGeometry(geometry);
    return widget;
}

struct Filters {
    QRadioButton *all, *used, *unused;
};

Filters make_filters(QGroupBox *box, const char *kind, const std::array<int, 3> &widths)
{
    const auto button = [&](const char *which, int row) {
        // The second button of the folder box becomes "showUsedDirsButton" and lies at a height of
        // 285.
        const QByteArray name = QByteArray("show") + which + kind + "Button";
        const QRect geometry(14, 270 + row * 15, widths[size_t(row)], 17);
        return place(new QRadioButton(QString("Show ") + which, box), name, geometry);
    };
    const Filters filters = {button("All", 0), button("Used", 1), button("Unused", 2)};
    filters.all->setChecked(true);
    return filters;
}

// The lambdas hold a reference, so the list must last as long as its buttons can be clicked. Here
// it is a member of the dialog that owns them.
void connect_filters(const Filters &filters, MediaSlotList &list)
{
    for (QRadioButton *button : {filters.all, filters.used, filters.unused})
        QObject::connect(button, &QRadioButton::clicked, button, [&list] { list.refilter(); });
}

} // namespace

ConvertMediaDialog::ConvertMediaDialog(QWidget *parent) : QDialog(parent)
{
    setObjectName("ConvertMediaDialog");
    setWindowTitle(tr("Media Destination"));
    resize(500, 504);
    buildFolderBox();
    buildFileBox();
    buildTarget();
    // Connected only after all widgets exist: the selections made while building would otherwise
    // call slots that use widgets not yet created.
    connectControls();
    updateSelection();
}

void ConvertMediaDialog::buildFolderBox()
{
    auto *box = place(new QGroupBox(tr("Folder"), this), "directoryBox", {10, 10, 211, 331});
    directoryList = place(new QListWidget(box), "directoryList", {11, 21, 191, 241});
    const Filters filters = make_filters(box, "Dirs", {181, 181, 181});
    folders.init(directoryList, filters.all, filters.used);
    // Rows count from 0, libraries from 1.
    directoryList->setCurrentRow(int(FIRST_USER_LIBRARY) - 1);
    connect_filters(filters, folders);
}

void ConvertMediaDialog::buildFileBox()
{
    auto *box = place(new QGroupBox(tr("File"), this), "fileBox", {230, 10, 261, 331});
    fileList = place(new QListWidget(box), "fileList", {9, 21, 241, 241});
    const Filters filters = make_filters(box, "Files", {111, 111, 111});
    keepTogether = place(new QCheckBox(tr("Keep Together"), box), "keepTogether", {140, 270, 111, 17});
    selectionStatus = place(new QLabel(box), "selectionStatus", {140, 289, 111, 31});
    normalPalette = errorPalette = selectionStatus->palette();
    errorPalette.setBrush(QPalette::WindowText, Qt::red);
    files.init(fileList, filters.all, filters.used);
    fileList->setSelectionMode(QAbstractItemView::MultiSelection);
    fileList->clearSelection();
    connect_filters(filters, files);
}

void ConvertMediaDialog::buildTarget()
{
    place(new QLabel(tr("Folder Name"), this), "label", {10, 354, 101, 20});
    directoryNameText = place(new QPlainTextEdit(this), "directoryNameText", {110, 353, 201, 24});
    // A tab would otherwise be typed into the name.
    directoryNameText->setTabChangesFocus(true);
    directoryNameText->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // the text has one line
    convertLabel = place(new QLabel(tr("Convert to"), this), "convertLabel", {10, 385, 481, 24});
    convertLabel->setAlignment(Qt::AlignLeft | Qt::AlignBottom);
    convertLabel->setWordWrap(true);
    outputFileText = place(new QPlainTextEdit(this), "outputFileText", {10, 415, 481, 41});
    outputFileText->setReadOnly(true);
    outputFileText->setAcceptDrops(false);
    outputFileText->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    outputFileText->setCenterOnScroll(true);
    auto *buttons = place(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this),
                          "buttonBox", {320, 460, 171, 41});
    convertButton = buttons->button(QDialogButtonBox::Ok);
    convertButton->setText(tr("Convert"));
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void ConvertMediaDialog::connectControls()
{
    setTabOrder(directoryList, fileList); // the filters come after both lists
    connect(fileList, &QListWidget::itemSelectionChanged, this, &ConvertMediaDialog::updateSelection);
    connect(directoryList, &QListWidget::currentItemChanged, this, &ConvertMediaDialog::folderChanged);
    connect(directoryNameText, &QPlainTextEdit::textChanged, this, &ConvertMediaDialog::updateSelection);
    // Drops the old selection whether the box goes on or off. If there was one, its clearing runs
    // updateSelection(), which selects a run of numbers when the box is checked.
    connect(keepTogether, &QCheckBox::stateChanged, fileList, &QListWidget::clearSelection);
}

void ConvertMediaDialog::setMediaList(const QStringList &list)
{
    media = list;
    // An empty list gives -1 and is treated like a single file: one number can be selected, and
    // there is nothing to keep together.
    const int others = media.size() - 1;
    if (others < 1) {
        fileList->setSelectionMode(QAbstractItemView::SingleSelection);
        keepTogether->hide();
    }
    const QString more =
        others < 1 ? QString() : tr(" (and %1 other%2) ").arg(others).arg(others > 1 ? "s" : "");
    // Both values go in with one call, so a "%2" in a file name isn't taken for a placeholder.
    convertLabel->setText(tr("Convert %1%2 to:").arg(media.value(0), more));
    updateSelection();
}

void ConvertMediaDialog::setFolderName(int number, const QString &name)
{
    folders.setName(number, name);
    // A library in use keeps its name, so the field is open only for a free number.
    directoryNameText->setEnabled(!folders.isCurrentUsed());
}

void ConvertMediaDialog::folderChanged()
{
    directoryNameText->setEnabled(!folders.isCurrentUsed());
    // Directly connected listeners refill the file list during this call, before updateSelection()
    // reads the selection.
    emit directoryChanged(folders.currentNumber());
    updateSelection();
}

void ConvertMediaDialog::updateSelection()
{
    // selectConsecutive() changes the selection and so calls this method again. The flag ends that
    // inner call, and it is false again before the requests are built.
    if (busy)
        return;
    if (keepTogether->isChecked()) {
        const QScopedValueRollback<bool> own(busy, true);
        files.selectConsecutive(media.size());
    }
    const QList<int> numbers = files.selectedNumbers();
    requests.clear();
    // Pairs files and numbers in order: two files with the numbers 5 and 9 selected get 5 and 9.
    // Surplus files or numbers are left out, so the requests may be incomplete while the user is
    // still choosing.
    for (int i = 0; i < qMin(media.size(), numbers.size()); ++i)
        requests += makeConversionInfo(media[i], numbers[i]);
    outputFileText->setPlainText(outputText());
    updateSelectionStatus(numbers.size());
}

void ConvertMediaDialog::updateSelectionStatus(int selected)
{
    // Only an exact match enables Convert. With 2 numbers for 3 files the label reads "2 selected
    // (need 3)" in red.
    const bool fits = selected == media.size();
    const QString need = fits ? QString() : tr("\n(need %1)").arg(media.size());
    selectionStatus->setText(tr("%1 selected").arg(selected) + need);
    selectionStatus->setPalette(fits ? normalPalette : errorPalette);
    convertButton->setEnabled(fits);
}

QString ConvertMediaDialog::targetFolderName() const
{
    // simplified() also turns line breaks into spaces, as a pasted text may have several lines.
    // Runs of spaces become one, and then one underscore.
    const QString name = fs_safe_name(directoryNameText->toPlainText().simplified()).replace(' ', '_');
    const bool isNew = !folders.isCurrentUsed() && !name.isEmpty();
    // An empty name adds nothing, so no underscore is left at the end.
    return isNew ? folders.currentText() + '_' + name : folders.currentText();
}

ConversionInfo ConvertMediaDialog::makeConversionInfo(const QString &file, int element) const
{
    ConversionInfo request{QFileInfo(file)};
    request.library = folders.currentNumber();
    request.element = element;
    request.libraryFolder = targetFolderName();
    return request;
}

QString ConvertMediaDialog::outputText() const
{
    if (requests.isEmpty())
        return {};
    // All requests share the library and folder name, so the first one's folder stands for all.
    // Below it come both names for two files, or the first and last with dots between for more.
    const QFileInfo first(requests.first().destinationPath()), last(requests.last().destinationPath());
    if (requests.size() == 1)
        return first.filePath();
    return QStringLiteral("%1/\n%2").arg(first.path(), first.fileName()) +
           (requests.size() == 2 ? " & " : " ... ") + last.fileName();
}

QList<ConversionInfo> ConvertMediaDialog::chooseConversions(const MediaLibrary &library,
                                                            const QStringList &files)
{
    ConvertMediaDialog dialog(nullptr);
    dialog.setWindowFlag(Qt::WindowStaysOnTopHint); // the output may stay on top, too
    dialog.setMediaList(files);
    for (uint32_t folder = 1; folder <= LAST_LIBRARY; ++folder)
        if (const QString name = library.libraryName(folder); !name.isEmpty())
            dialog.setFolderName(int(folder), name);
    // The filters depend on which folders are in use, so they are applied after all names are in.
    dialog.folders.refilter();
    const auto listFiles = [&library, &dialog](int folder) { dialog.listFolderFiles(library, folder); };
    // The signal isn't connected yet, so the first folder is listed by hand.
    listFiles(dialog.folders.currentNumber());
    dialog.files.refilter();
    connect(&dialog, &ConvertMediaDialog::directoryChanged, &dialog, listFiles);
    // Queued, so it runs from the event loop once folderChanged() is through, with the names
    // refilled and the selection worked out. The lambdas refer to the library and the dialog,
    // which both outlast exec().
    connect(
        &dialog, &ConvertMediaDialog::directoryChanged, &dialog, [&dialog] { dialog.files.refilter(); },
        Qt::QueuedConnection);
    // The requests are those of the last updateSelection(). Convert is disabled unless the counts
    // match, so accepting gives one for each file.
    return dialog.exec() == QDialog::Accepted ? dialog.requests : QList<ConversionInfo>();
}

void ConvertMediaDialog::listFolderFiles(const MediaLibrary &library, int folder)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Listing files for folder %d", folder);
    // Otherwise numbers that are free in this folder would keep the file names of the previous
    // one.
    files.resetNames();
    for (uint32_t element = 1; element <= LAST_ELEMENT; ++element)
        if (const QString path = library.filePath(uint32_t(folder), element); !path.isEmpty())
            files.setName(int(element), QFileInfo(path).fileName());
}
