#pragma once

// Whether the disk has room for a thumbnail and for what it is made of.
bool thumbnailsHaveRoom();
