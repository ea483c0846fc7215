/*
 * Lets the user pick a show file and loads it, for one view or for several consoles at once. The
 * chosen path passes from chooseShow to the loaders and the closing message through the shared
 * buffer show_load_path. Once a load has replaced the show in use, workFromShow detaches the
 * window from its consoles, and only then is the mode changed. A cancelled dialog or a load that
 * keeps the old show leaves link and mode as they were.
 */
#include "sceniva/shell/window/vis_window.h"

#include "engine/comms/show_copies.h"
#include "engine/foundation/host/file_dialog.h"
#include "engine/foundation/text/text.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/link/console_link.h"
#include "sceniva/shell/window/vis_window_private.h"

#include <QFileDialog>
#include <QMessageBox>

using namespace Vis;

namespace
{

constexpr int CONSOLES = 4;
constexpr int MOST_UNIVERSES = 100; // of one console: all must fit into the engine's

} // namespace

// ---- Choosing --------------------------------------------------------------------------------------------

bool VisWindow::chooseShow()
{
    const QString current = datadir_file_path(datadir_relative_path(QString::fromUtf8(show_file_name)));
    const QString folder = QFileInfo(current).path();
    // The user's own shows aren't where the copy of a console's show is.
    const bool isCopy = comms_is_copied_show(current);
    QFileDialog dialog(this, tr("Open Show"), isCopy ? datadir_file_path("show") : folder,
                       tr("Show Files (*.shw *.sbk)"));
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setViewMode(QFileDialog::List); // whole names
    if (!isCopy) {
        dialog.selectFile(current);
    }
    if (!exec_with_disks(dialog)) {
        return false;
    }
    // value(0) gives an empty string for an empty list, where indexing would fail.
    qstr_to_cbuf(dialog.selectedFiles().value(0), show_load_path, sizeof show_load_path);
    return true;
}

// ---- Loading ---------------------------------------------------------------------------------------------

// reportLoad comes last: while its message is open the program runs on, and a console that is found before
// workFromShow would bring its own show.
void VisWindow::loadShow()
{
    if (!chooseShow()) {
        return;
    }
    const int result = vis_load_show_single();
    // A damaged show that was loaded in part counts as loaded, so the window changes over to it as
    // well.
    if (result != SHOW_KEPT) {
        workFromShow(0);
        // One show can't fill the views of several consoles; the other modes, such as the plot,
        // can stay.
        if (shows_several_consoles(d->windowMode())) {
            setMode(MODE_3D);
        }
    }
    reportLoad(result);
}

void VisWindow::loadShowQuad()
{
    loadForConsoles(tr("Unable to load show for Quad View.  Only show files with less than %1 DMX "
                       "universes can be used in Quad View."),
                    MODE_QUAD_TRAINING);
}

void VisWindow::loadShowMC(bool tri)
{
    loadForConsoles(tr("Unable to load show for Multi Console View.  Only show files with less than %1 "
                       "DMX universes can be used in Multi Console View."),
                    tri ? MODE_TRI_CONSOLES : MODE_QUAD_CONSOLES);
}

void VisWindow::loadForConsoles(const QString &tooBig, int mode)
{
    if (!chooseShow()) {
        return;
    }
    // The file names the highest universe, counted from 0.
    const int universes = show_read_file_version(show_load_path) + 1;
    // A highest universe of 99 makes 100, which passes; 100 makes 101 and is refused. The message
    // says "less than", hence the 1 added to the limit.
    if (universes > MOST_UNIVERSES) {
        QMessageBox::warning(this, "Sceniva", tooBig.arg(MOST_UNIVERSES + 1));
        return;
    }
    // Four consoles are loaded for the tri mode too, though its grid has views for two.
    const int result = vis_load_show_multi_console(CONSOLES);
    if (result != SHOW_KEPT) {
        vis_settings()->setQuadNumChans(vis_show_universes() * 512);
        // Quad training isn't a linked mode and passes 0. The tri and quad console modes pass the
        // universes of the show just loaded, so this can't move above the load.
        workFromShow(shows_linked_consoles(mode) ? vis_show_universes() : 0);
        setMode(mode);
    }
    reportLoad(result);
}

void VisWindow::reportLoad(int result)
{
    const QString name = QDir::toNativeSeparators(QString::fromUtf8(show_load_path));
    if (result == SHOW_KEPT) {
        QMessageBox::warning(this, "Sceniva",
                             tr("%1 can't be opened. The show in use stays loaded.").arg(name));
    } else if (result == SHOW_LOADED_IN_PART) {
        QMessageBox::warning(
            this, "Sceniva",
            tr("%1 is damaged. What could be read of it is loaded; the log names the rest.").arg(name));
    }
}

// The window shows the file from here on, and no console's show.
void VisWindow::workFromShow(unsigned universesOfLinkedConsoles)
{
    vislink_set_console_universes(int(universesOfLinkedConsoles), universesOfLinkedConsoles ? 1 : 0);
    vis_stop_following();
    vis_settings()->checkConnectionState();
}
