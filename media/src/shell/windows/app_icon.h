#pragma once

class QWidget;

// Gives a top-level window this program's icon and title.
void setAppIconAndTitle(QWidget *window);
