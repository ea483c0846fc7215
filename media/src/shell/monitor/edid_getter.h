// Collects the EDID of one DVI port in pieces, and keeps its video modes. Whatever can reach the monitor
// answers each dataRequest with one receiveData, on this object's thread.
#pragma once

#include "media/src/shell/monitor/edid.h"

#include <QObject>
#include <QTimer>

class EdidGetter : public QObject
{
    Q_OBJECT

public:
    explicit EdidGetter(int port);

    void restart(); // begins to read the EDID
    void reset();
    void receiveData(uint offset, const QByteArray &data);
    bool hasValidHeader() const { return received == EDID_SIZE && Edid::hasHeader(buffer); }

    QList<TimingMode> modes; // the largest first

public slots:
    void askForNext();

signals:
    void dataRequest(uint port, uint offset);
    void complete(); // sent only when modes were found

private:
    void decode();

    const int port;
    int received = 0;
    QByteArray buffer = QByteArray(EDID_SIZE, 0);
    QTimer pause{this}; // the pause between an answer and the next request
};
