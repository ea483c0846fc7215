// Writes to a sound card that has just been pulled out.
#pragma once

int alsaWritesFailed(); // of this thread
