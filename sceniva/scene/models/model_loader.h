#pragma once

#include "sceniva/scene/models/model_data.h"

#include <QMap>
#include <QObject>
#include <QPointer>

namespace Vis
{

// Loads the models that rooms ask for, on a thread of its own, "ModelLoad". One serves all rooms: each takes
// a use of it and gives that back. Connect all signals and slots queued.
class ModelLoader : public QObject
{
    Q_OBJECT

public:
    ModelLoader(); // starts the thread; deleting the loader ends it

    // Null when nothing could be loaded. Models stay in memory as long as their file doesn't change.
    ModelDataPtr load(const QString &requestedPath);

public slots:
    void requestModel(uint id, const QString &path); // no answer when there is no model
    void reset();

signals:
    void modelReceived(uint id, ModelDataPtr model);

private:
    QMap<QString, ModelDataPtr> cache; // by the path as it was asked for
    QMap<QString, QByteArray> hashes;  // of the files that these were read from
};

} // namespace Vis

// On the GUI thread.
QPointer<Vis::ModelLoader> acquireModelLoader();
void releaseModelLoader(); // the last one deletes it, and waits for its thread

QByteArray fileSha1(const QString &path); // empty when the file can't be read
