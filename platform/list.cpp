#include "platform/list.h"

void DLL_Insert_In_Middle(DLL *list, DLL_NODE *after, DLL_NODE *node)
{
    if (!list->ring.next)
        list->ring = {&list->ring, &list->ring};
    if (!after)
        after = &list->ring;
    *node = {after->next, after};
    after->next->prev = node;
    after->next = node;
    list->count++;
}

void DLL_Delete(DLL *list, DLL_NODE *node)
{
    if (!node->next)
        return;
    node->prev->next = node->next;
    node->next->prev = node->prev;
    *node = {};
    list->count--;
}

// The last node points to itself, so that a node in a list is never zero.

void SLL_Insert_In_Middle(SLL *list, SLL_NODE *after, SLL_NODE *node)
{
    if (!after) {
        node->next = list->first ? list->first : node;
        list->first = node;
    } else {
        node->next = after->next != after ? after->next : node;
        after->next = node;
    }
    if (node->next == node)
        list->last = node;
    list->count++;
}

void SLL_Delete(SLL *list, SLL_NODE *node)
{
    if (!node->next)
        return;
    bool isLast = node->next == node;
    SLL_NODE *before = nullptr;
    if (node != list->first)
        for (before = list->first; before->next != node;)
            before = before->next;

    if (before)
        before->next = isLast ? before : node->next;
    else
        list->first = isLast ? nullptr : node->next;
    if (isLast)
        list->last = before;
    *node = {};
    list->count--;
}

void SLL_FreeAll(SLL *list, void (*release)(void *))
{
    SLL_NODE *node = list->first;
    *list = {};
    while (node) {
        SLL_NODE *next = node->next != node ? node->next : nullptr;
        *node = {};
        release(node);
        node = next;
    }
}
