#pragma once
// The last thing that the work on devices or on the network settings has to say, for a console's status line.
// Neither program shows it.

extern char net_status_text[200];
void net_set_status(const char *format, ...) __attribute__((format(printf, 1, 2)));
