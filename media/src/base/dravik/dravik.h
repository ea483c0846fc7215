// The driver of the Dravik USB interface: one DMX universe in or out, and RDM. It has a thread of its own,
// which keeps looking for the device while there is none.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

class UsbTransport;

enum DravikMode : int { DRAVIK_OFF, DRAVIK_OUTPUT, DRAVIK_INPUT };
extern std::atomic<DravikMode> interfaceMode;

// Sets the way to the device. Only the program itself names the real one, so no test can open a device. Don't
// call it while the thread runs.
void setDravikTransport(std::shared_ptr<UsbTransport> transport);

// Starts or stops the thread as interfaceMode says. Don't hold enginePassMutex.
void applyDravikOutput();
// Stops the thread. When the interface sends DMX, zeros go out for a second first. After a final stop the
// thread never starts again.
void stopDravikThread(bool final);

// The next three functions may be called from any thread.
bool dravikConnected();
void setDravikFrame(const uint8_t *levels); // 512 levels
int dravikRdmSender(int port, const uint8_t *packet, int length, int kind);

// Copies the levels that have come into the engine's first universe. Call this in the engine's pass.
void dravikPollInput(uint8_t *buffer);
