#pragma once
// "Media", the thread that talks to media servers.

void media_thread_stop(bool wait); // without a limit; nothing happens when it doesn't run
