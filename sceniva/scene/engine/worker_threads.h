#pragma once
// The threads that all 3D views share. They run while a view is open. GUI thread.

class QThread;

// Each starts its thread when that doesn't run.
QThread *vis_prepare_thread();
QThread *vis_render_thread();
QThread *vis_import_thread(); // belongs to no view: it runs until the program ends

void vis_view_opened();
void vis_view_closed(); // the last one stops both threads of the views, and waits for them
bool vis_views_open();

void vis_worker_threads_stop(); // for the end of the program
