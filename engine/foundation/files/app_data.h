#pragma once

#include <QString>

QString datadir_app_data_path(); // where the programs keep what must outlive a data directory
