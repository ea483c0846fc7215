#pragma once
// Where reports are saved: the folder of the last one is offered for the next.

#include <QString>

QString defaultSavePath(QString name);
bool isValidSaveTarget(const QString &path); // its folder exists, and is remembered
