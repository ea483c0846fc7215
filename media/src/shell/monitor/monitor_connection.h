// One DVI output of the video hardware: whether a monitor is attached, and the control register of its video
// chip. This class doesn't talk to the hardware. A link carries its signals there, and feeds the state back.
#pragma once

#include <QObject>
#include <cstdint>

class MonitorConnection : public QObject
{
    Q_OBJECT

public:
    struct [[gnu::packed]] StatusRegister { // the layout of the chip's register
        uint8_t chip = 0;                   // the port's number
        uint8_t scaleRed = 0, scaleGreen = 0, scaleBlue = 0;
        uint8_t offsetRed = 0, offsetGreen = 0, offsetBlue = 0;
        uint8_t scaleIntensity = 0, offsetIntensity = 0;
        uint8_t source = 0; // 1: the test pattern, 0: the input
        uint8_t patternResolution = 0, patternCode = 0;
        uint8_t fallbackResolution = 0, fallbackPattern = 0; // shown when the input is lost
        uint32_t fallbackEnable = 0;
        uint32_t hideBoot = 0;
    };
    static_assert(sizeof(StatusRegister) == 22);

    explicit MonitorConnection(int port); // from 1 to 8

    void setScale(float red, float green, float blue, float intensity); // from 0 to 1
    void setOffset(float red, float green, float blue, float intensity);
    void setTestPattern(uint8_t pattern, uint8_t resolution); // patterns count from 1. 0 is none
    void setLossFallback(int pattern);
    void setHideBoot(bool hide);
    void setInput(uint8_t newInput);
    static uint8_t patternCode(uint8_t index); // the chip's code for pattern index + 1

    // Take what the hardware reports of all its ports.
    void takeInput(const uint8_t *inputs) { input = inputs[port - 1]; }
    void takeOutputEnable(const uint32_t *outputMask) { outputEnabled = *outputMask & portMask; }
    void updateConnection(uint32_t connectedMask, uint32_t edidMask);
    void setStatus(const StatusRegister &newStatus);
    void tick();

    // The state for the link to read.
    const int port;
    const uint8_t portMask;
    bool connected = false;
    StatusRegister status;
    uint8_t input = 0;
    bool outputEnabled = false;
    bool statusValid = false; // the hardware has reported its register

signals:
    void sendVideoControl(MonitorConnection::StatusRegister status);
    void sendInputControl();
    void sendOutputControl();
    void gone();
    void readEdid();

private:
    void logStatus() const;

    bool edidRequested = false; // the EDID was asked for since the monitor was connected
    int ticksConnected = 0;
};

Q_DECLARE_METATYPE(MonitorConnection::StatusRegister)
