#pragma once

// Sceniva's log file, one a run, in the folder "log" of the data directory.
void logger_start();
void logger_stop();
