// Notices for Qt objects that the engine doesn't know, such as "execute_grid/changed" with the grid's id. One
// thread subscribes and publishes.
#pragma once

#include <QMultiHash>
#include <QPointer>
#include <QString>

class QObject;

struct TopicSubscription {
    QPointer<QObject> object;
    QByteArray slot; // the slot's name without parameters, as in QMetaObject::invokeMethod
};

extern QMultiHash<QString, TopicSubscription> topic_registry;

void topic_subscribe(const QString &topic, QObject *object, const char *slot);
// `argument` points to a value of the type named. Subscriptions of objects that are gone are dropped.
void topic_publish(const QString &topic, const void *argument, const char *type_name);
