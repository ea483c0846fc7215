#include "sceniva/scene/models/model_loader.h"

#include "engine/foundation/files/digest.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"
#include "sceniva/scene/fetch_file.h"
#include "sceniva/scene/models/model_file.h"

#include <QThread>
#include <algorithm>

static QPointer<Vis::ModelLoader> shared_loader;
static int shared_loader_uses;

QPointer<Vis::ModelLoader> acquireModelLoader()
{
    if (!shared_loader) {
        shared_loader = new Vis::ModelLoader;
        shared_loader_uses = 0;
    }
    ++shared_loader_uses;
    return shared_loader;
}

void releaseModelLoader()
{
    if (shared_loader_uses == 0 || --shared_loader_uses > 0 || !shared_loader)
        return;
    QThread *thread = shared_loader->thread();
    shared_loader->deleteLater();
    shared_loader.clear();
    thread->requestInterruption(); // ends a fetch, and drops the requests that still wait
    thread->quit();
    thread->wait();
}

QByteArray fileSha1(const QString &path)
{
    return fs_file_digest(path, QCryptographicHash::Sha1);
}

// Models of the show go before those of the data directory, here and on a console.
static QStringList places_of_model(const QString &requested)
{
    QStringList places;
    for (const QString &folder : QStringList(datadir_show_file({})) + datadir_search_paths())
        places += folder + "/models/" + requested;
    return places;
}

// Finds the file of a model. A model that is nowhere gets its place in the show, where one from the console
// would be.
static QString find_model(const QString &requested)
{
    if (requested.startsWith(":/"))
        return requested;
    const QStringList places = places_of_model(requested);
    for (const QString &place : places)
        if (const QString path = file_in_use(place); QFileInfo(path).isFile())
            return path;
    return QFileInfo(requested).isFile() ? requested : places.first();
}

Vis::ModelLoader::ModelLoader()
{
    qRegisterMetaType<ModelDataPtr>("ModelDataPtr");
    auto *thread = new QThread;
    thread->setObjectName("ModelLoad");
    connect(this, &QObject::destroyed, thread, &QThread::quit);
    connect(thread, &QThread::finished, thread, &QObject::deleteLater);
    thread->start();
    moveToThread(thread);
}

void Vis::ModelLoader::requestModel(uint id, const QString &path)
{
    if (thread()->isInterruptionRequested())
        return;
    if (const ModelDataPtr model = load(path))
        emit modelReceived(id, model);
}

void Vis::ModelLoader::reset()
{
    cache.clear();
}

ModelDataPtr Vis::ModelLoader::load(const QString &requestedPath)
{
    QString path = find_model(requestedPath);
    if (cache.contains(requestedPath)) {
        const QByteArray hash = fileSha1(path);
        if (!hash.isEmpty() && hash == hashes[requestedPath])
            return cache[requestedPath];
    }
    if (!requestedPath.startsWith(":/") &&
        std::ranges::any_of(places_of_model(requestedPath), vis_fetch_file))
        path = find_model(requestedPath);
    if (!path_exists_or_resource(path))
        host_log_file_error("Failed to load file: %s", qPrintable(path));
    const ModelDataPtr model = loadModel(path);
    if (model) {
        cache[requestedPath] = model;
        hashes[requestedPath] = fileSha1(path);
    }
    return model;
}
