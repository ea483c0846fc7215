#pragma once

// The user who is logged in on the console of link `number` - 1; with 0 on this one. 0 = nobody.
int comms_console_user(int number);
