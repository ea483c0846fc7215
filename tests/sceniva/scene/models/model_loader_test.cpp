/*
 * Drives the shared model loader from the test's thread while the loader works in a thread of its
 * own. The fixture acquires it and gives it back at the end; load() posts a call to the loader's
 * thread and waits for the result. The tests cover which folder a model comes from, how long it is
 * kept, what is logged or fetched when it is missing, and when the loader and its thread go away.
 */
#include "engine/comms/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/settings/own_files.h"
#include "sceniva/scene/fetch_file.h"
#include "sceniva/scene/models/model_file.h"
#include "sceniva/scene/models/model_loader.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QThread>
#include <gtest/gtest.h>

namespace
{

// Makes the smallest model with a triangle. The three vertices must be there, since a file with an
// index beyond its vertices is refused.
void write_model(const QString &path, const QString &name)
{
    ModelData model;
    model.name = name;
    model.vertices.resize(3);
    model.triangleIndices = {0, 1, 2};
    QDir().mkpath(QFileInfo(path).path());
    ModelFile::write(model, path);
}

// Lets events pass until it is so. False when that takes too long.
template <typename Condition> bool becomes(Condition condition)
{
    // Queued signals for this thread are delivered only while it processes events, so sleeping
    // alone would never make such a condition true.
    const QDeadlineTimer deadline(60000);
    while (!condition() && !deadline.hasExpired()) {
        QThread::msleep(1);
        QCoreApplication::processEvents();
    }
    // Asked once more, so that a condition that came true just at the deadline still counts.
    return condition();
}

} // namespace

class ModelLoaderTest : public testing::Test
{
protected:
    // Runs before the members are destroyed, so the loader is given back while the data folder and
    // the log capture still exist.
    ~ModelLoaderTest() override { releaseModelLoader(); }

    ModelDataPtr load(const QString &path)
    {
        ModelDataPtr model;
        // The call blocks until the loader's thread has run the lambda, which is why it may
        // capture local variables by reference. Called from the loader's own thread it would wait
        // for itself.
        QMetaObject::invokeMethod(
            loader, [&] { model = loader->load(path); }, Qt::BlockingQueuedConnection);
        return model;
    }

    DataDirectory data;
    LogCapture log;
    QPointer<Vis::ModelLoader> loader = acquireModelLoader();
};

TEST_F(ModelLoaderTest, KeepsModelsWhileTheirFileStays)
{
    write_model(data.path("models/chair.vmo"), "data");
    const ModelDataPtr first = load("chair.vmo");
    ASSERT_TRUE(first);
    // Compares pointers: the same object is handed out again, not an equal one.
    EXPECT_EQ(load("chair.vmo"), first);
    write_model(data.path("models/chair.vmo"), "changed");
    const ModelDataPtr second = load("chair.vmo");
    EXPECT_EQ(second->name, "changed");
    // This is only queued, but the next load joins the same queue behind it and so finds the reset
    // done. As "second" still holds the old model, the new one can't have the same address by
    // chance.
    QMetaObject::invokeMethod(loader, &Vis::ModelLoader::reset);
    EXPECT_NE(load("chair.vmo"), second);

    // The show's own folder goes before the general one, even for a name that has already been
    // loaded from there.
    write_model(data.path("show/models/chair.vmo"), "show");
    EXPECT_EQ(load("chair.vmo")->name, "show");
    EXPECT_TRUE(log.lines().isEmpty());
}

TEST_F(ModelLoaderTest, TellsOfModelsThatAreMissing)
{
    EXPECT_FALSE(load("none.vmo"));
    EXPECT_FALSE(load(":/models/None.vmo"));
    const QString expected = data.path("show/models/none.vmo");
    // The path in the log is the one in the show's folder. Of the five lines the first three
    // belong to this file and the other two to the resource.
    EXPECT_EQ(log.lines().mid(0, 3),
              (QStringList{"Failed to load file: " + expected, "File not found: " + expected,
                           "Error loading Vis Model: File corrupted " + expected}));
    EXPECT_EQ(log.lines().size(), 5);
}

TEST_F(ModelLoaderTest, FetchesOnlyIntoTheFoldersOfModels)
{
    comms_links[0].socket = -1; // nobody answers there
    // The link's peer and the source of show data must be the same console for it to count as the
    // followed one.
    comms_links[0].peer_ip = show_data_sync_ip = 0x0100007F;
    comms_links[0].show_taken = true;
    own_files_use(data.path("show/synced/tour.shw"));
    vis_fetch_from_followed_console();
    // These paths would leave the folder of models. Nothing may be loaded, and no folder may be
    // made for them either.
    for (const char *outside : {"../../far/away.vmo", "/far/away.vmo", "../other/away.vmo"})
        EXPECT_FALSE(load(outside));
    EXPECT_FALSE(data.has("far"));
    EXPECT_FALSE(data.has("show/other") || data.has("show/synced/tour.console/other"));
    // A path inside the folder does get its subfolder although nobody answers, and it lies with
    // the synced show. This proves that the checks above would have seen a folder.
    EXPECT_FALSE(load("chairs/none.vmo"));
    EXPECT_TRUE(data.has("show/synced/tour.console/models/chairs"));
    EXPECT_FALSE(data.has("show/models"));
}

TEST_F(ModelLoaderTest, AnswersFromItsOwnThread)
{
    std::vector<std::pair<uint, QString>> answers;
    // Lives in the test's thread, so the lambda runs there during processEvents and needs no lock
    // for the answers. Declared after them, it goes first and ends the connection in time.
    QObject room;
    QObject::connect(loader, &Vis::ModelLoader::modelReceived, &room,
                     [&](uint id, const ModelDataPtr &model) { answers.emplace_back(id, model->name); });
    uint id = 0;
    for (const char *path : {":/models/None.vmo", ":/models/Camera.vmo"})
        QMetaObject::invokeMethod(loader, "requestModel", Q_ARG(uint, ++id), Q_ARG(QString, path));
    EXPECT_TRUE(becomes([&] { return !answers.empty(); }));
    // Requests are handled in order, so an answer to the first would have come before this one. A
    // model that is missing gets no answer at all.
    EXPECT_EQ(answers, (std::vector<std::pair<uint, QString>>{{2, "Camera"}}));
}

TEST_F(ModelLoaderTest, GoesWithItsLastUser)
{
    const QPointer<QThread> thread = loader->thread();
    EXPECT_EQ(thread->objectName(), "ModelLoad");
    // A second user gets the same loader, and the loader now has to be released twice.
    EXPECT_EQ(acquireModelLoader(), loader);
    releaseModelLoader();
    ASSERT_TRUE(loader);
    releaseModelLoader();
    // The loader and its thread end on their own time after the last release, hence the waiting.
    EXPECT_TRUE(becomes([&] { return !loader && !thread; }));
    // The destructor of the fixture releases once more and needs a user to match.
    EXPECT_TRUE(acquireModelLoader());
}
