#pragma once

class QWidget;

// Makes a top-level window one of this program.
void setAppIconAndTitle(QWidget *window);
