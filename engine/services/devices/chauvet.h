// Asks the nodes of chauvet_nodes for their state, whenever the host polls. Use it on the thread that reads
// Art-Net.
#pragma once

#include "engine/dmxnet/artnet/chauvet_nodes.h"
#include "engine/services/devices/device_client.h"

class Chauvet : public DeviceClient
{
    Q_OBJECT

public:
    explicit Chauvet(QObject *parent = nullptr);
    int requestStatus(int index); // 1 when it was sent
    void pollAll();

private slots:
    void onAuthenticationRequired(QNetworkReply *reply, QAuthenticator *authenticator);
    void onStatusReply();
};

extern Chauvet *chauvet_instance;

void chauvet_create();
void chauvet_poll_all();
