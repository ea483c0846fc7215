// The singly linked palettes and macros of a personality.
#pragma once

#include <cstdint>

// The link that leads to a node, so that the node can be taken out or replaced; null when it isn't listed.
template <typename Node> Node **list_link_to(Node *&head, const Node *node)
{
    for (Node **link = &head; *link; link = &(*link)->next)
        if (*link == node)
            return link;
    return nullptr;
}

// Where a new node goes: behind `after`, or first without one or in an empty list; null when it isn't listed.
template <typename Node> Node **list_link_behind(Node *&head, const Node *after)
{
    if (!after || !head)
        return &head;
    Node **link = list_link_to(head, after);
    return link ? &(*link)->next : nullptr;
}

template <typename Node> Node *list_at(Node *node, int n)
{
    if (n < 0)
        return nullptr;
    while (node && n--)
        node = node->next;
    return node;
}

template <typename Node> void list_insert(Node **link, Node *node)
{
    node->next = *link;
    *link = node;
}

// Puts a node in the place of another and returns the other.
template <typename Node> Node *list_replace(Node **link, Node *node)
{
    Node *old = *link;
    node->next = old->next;
    *link = node;
    old->next = nullptr;
    return old;
}
