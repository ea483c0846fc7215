#pragma once
// What the files of the test console share. How to add commands is told in commands.h.

#include <QByteArray>

struct ConsoleOptions {
    QByteArray name;
    uint32_t address;
    bool patient; // a test that stands still on a busy machine doesn't lose its link
    bool offline;
};
extern ConsoleOptions console_options;

void console_tick();
bool console_open_show(const QString &name); // in the data directory; an empty name makes a new show
void console_open_network();
void console_network_tick();

void console_send_levels();
void console_send_selection(); // to those who don't have it yet
