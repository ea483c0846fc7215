// Why a conversion ended early.
#pragma once

#include <QString>

struct ConversionError {
    QString text; // for the user
};

struct NotMediaFileFormat {
    QString path;
};
