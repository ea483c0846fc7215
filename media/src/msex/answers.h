// What the CITP server answers. For the "Media" thread alone.
#pragma once

#include "media/src/msex/clients.h"

// False when the message is broken. Unknown ones are passed over.
bool msex_answer(MsexClient *client, const CitpMessage &message);

void msex_send_server_info(MsexClient *client);
void msex_send_library_info(MsexClient *client, const MsexLibraryRequest &request);
// Sends some of the thumbnails that the client waits for. The others follow at the next polls.
void msex_send_thumbnails(MsexClient *client);
