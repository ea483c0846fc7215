#pragma once

// Before a signal such as SIGSEGV or SIGABRT ends the program, `last_words` is called on the thread that got
// it. It may do only what a signal handler may.
void on_crash(void (*last_words)());
