/*
 * Asks nodes for their state over HTTP and passes the answers to chauvet_parse_status. Requests
 * are sent without waiting, and each answer finds its node again by address, since the node's
 * index doesn't travel with it. The free functions share one instance, and polling does nothing
 * until chauvet_create has made it.
 */
#include "engine/services/devices/chauvet.h"

#include "engine/foundation/text/text.h"
#include "engine/services/online/http.h"

Chauvet *chauvet_instance;

void chauvet_create()
{
    if (!chauvet_instance)
        chauvet_instance = new Chauvet;
}

void chauvet_poll_all()
{
    if (chauvet_instance)
        chauvet_instance->pollAll();
}

Chauvet::Chauvet(QObject *parent) : DeviceClient(parent)
{
    connect(manager, &QNetworkAccessManager::authenticationRequired, this,
            &Chauvet::onAuthenticationRequired);
}

int Chauvet::requestStatus(int index)
{
    // A negative index becomes a huge size_t, so one comparison covers both ends.
    if (size_t(index) >= chauvet_nodes.size() || !chauvet_nodes[size_t(index)].address)
        return 0;
    const QString host = ip_to_qstring(chauvet_nodes[size_t(index)].address);
    answerTo(get(host, "get_values.cgi"), &Chauvet::onStatusReply);
    return 1;
}

void Chauvet::pollAll()
{
    for (int i = 0; i < int(chauvet_nodes.size()); ++i)
        requestStatus(i);
}

void Chauvet::onAuthenticationRequired(QNetworkReply *reply, QAuthenticator *authenticator)
{
    for (const ChauvetNode &node : chauvet_nodes)
        if (isFrom(reply, node.address) && chauvet_may_get_password(node.address))
            authenticate(reply, authenticator, chauvet_user, chauvet_password);
}

void Chauvet::onStatusReply()
{
    QNetworkReply *reply = goodReply();
    if (!reply)
        return;
    // The first node with this address takes the answer, so a later duplicate would get no state
    // from it.
    for (ChauvetNode &node : chauvet_nodes)
        if (isFrom(reply, node.address))
            return chauvet_parse_status(node, http_read_answer(reply).constData());
    logUnknownHost(reply);
}
