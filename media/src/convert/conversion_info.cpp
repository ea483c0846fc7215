#include "media/src/convert/conversion_info.h"

#include "engine/foundation/files/files.h"
#include "engine/showfile/data_dir.h"
#include "media/src/library/media_names.h"

ConversionInfo::ConversionInfo(const QFileInfo &file)
    : file(file), dataDir(datadir_root()), library(int32_t(folderNumberOfFile(file.absoluteFilePath()))),
      element(int32_t(numberOfName(file.fileName()))),
      libraryFolder(fs_parent_dir_name(file.absoluteFilePath()))
{
}

QString ConversionInfo::targetFolder() const
{
    return libraryFolder.isEmpty() ? threeDigitNumber(uint32_t(library)) : libraryFolder;
}
