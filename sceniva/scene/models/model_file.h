// Files of 3D models, "*.vmo".
#pragma once

#include "engine/foundation/files/cipher.h"
#include "sceniva/scene/models/model_data.h"

namespace ModelFile
{
enum Status { READ = 0, TRUNCATED = 1, CORRUPTED = 2 }; // the last also for a missing file

int read(ModelData &model, const QString &path, bool headerOnly); // only the name and the sizes
// Failures are logged; then a file that was there stays.
void write(const ModelData &model, const QString &path, const QByteArray &salt = cipher_salt());
} // namespace ModelFile

// Null when the file can't be read. The first writes why to the log.
ModelDataPtr loadModel(const QString &path);
ModelDataPtr loadModelHeader(const QString &path);
