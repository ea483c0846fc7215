/*
 * Keeps slots by topic in one registry and calls them by name through Qt's meta-object system.
 */
#include "engine/foundation/host/topics.h"

#include <QGenericArgument>
#include <QMetaObject>

QMultiHash<QString, TopicSubscription> topic_registry;

void topic_subscribe(const QString &topic, QObject *object, const char *slot)
{
    topic_registry.insert(topic, {object, slot});
}

void topic_publish(const QString &topic, const void *argument, const char *type_name)
{
    // A slot may subscribe to something itself, so the calls go over a copy.
    for (const TopicSubscription &subscription : topic_registry.values(topic))
        if (subscription.object)
            QMetaObject::invokeMethod(subscription.object, subscription.slot, Qt::AutoConnection,
                                      QGenericArgument(type_name, argument));
    // A QPointer is null once its object is destroyed, even by a slot called just above. Equal
    // keys lie together, so the sweep ends at the first other key.
    for (auto it = topic_registry.find(topic); it != topic_registry.end() && it.key() == topic;)
        it = it->object ? std::next(it) : topic_registry.erase(it);
}
