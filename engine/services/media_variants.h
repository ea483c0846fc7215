// What the table of media servers does differently in each program. So does media_log.
#pragma once

bool media_runs_local_server();          // Vendrel's entries without an address mean the program itself
void media_close_connection(int server); // if the program is a client of it
void media_reset_client();
