// The pictures that a console shows while it starts.
#pragma once

#include <QString>

const char *splash_image_name();  // null when there is none
QString user_splash_image_path(); // empty when there is none
