// Typed access to the platform's single-linked lists, in the same form as rsvp_list.h. The element begins with its
// link, so a zeroed list is ready for use, and a list moves by assignment: clear the one it came from.
#pragma once
#include "platform/list.h"

template <class Elem> struct RSVP_SLIST_S {
    SLL head;
};

template <class Elem> SLL_NODE *RSVP_SListNode(Elem *elem)
{
    return static_cast<SLL_NODE *>(static_cast<void *>(elem));
}
template <class Elem> Elem *RSVP_SListElem(const RSVP_SLIST_S<Elem> &, SLL_NODE *node)
{
    return static_cast<Elem *>(static_cast<void *>(node));
}

template <class Elem> uint32_t RSVP_SListSize(const RSVP_SLIST_S<Elem> &list)
{
    return list.head.count;
}
template <class Elem> Elem *RSVP_SListFirst(const RSVP_SLIST_S<Elem> &list)
{
    return RSVP_SListElem(list, list.head.first);
}
template <class Elem> Elem *RSVP_SListNext(const RSVP_SLIST_S<Elem> &list, Elem *elem)
{
    SLL_NODE *node = RSVP_SListNode(elem); // the last one points to itself
    return node == list.head.last ? nullptr : RSVP_SListElem(list, node->next);
}
template <class Elem> void RSVP_SListPushBack(RSVP_SLIST_S<Elem> &list, Elem *elem)
{
    SLL_Insert_In_Middle(&list.head, list.head.last, RSVP_SListNode(elem));
}
template <class Elem> void RSVP_SListRemove(RSVP_SLIST_S<Elem> &list, Elem *elem)
{
    SLL_Delete(&list.head, RSVP_SListNode(elem));
}

// Range over a list. The next element is taken before the body runs, so the body may remove the element it is at, but
// no other.
template <class Elem> struct RSVP_SLIST_ITER_S {
    const RSVP_SLIST_S<Elem> *list;
    Elem *at;
    Elem *next;
};
template <class Elem> RSVP_SLIST_ITER_S<Elem> RSVP_SListIter(const RSVP_SLIST_S<Elem> *list, Elem *at)
{
    return {list, at, at ? RSVP_SListNext(*list, at) : nullptr};
}
template <class Elem> Elem &operator*(const RSVP_SLIST_ITER_S<Elem> &it)
{
    return *it.at;
}
template <class Elem> void operator++(RSVP_SLIST_ITER_S<Elem> &it)
{
    it = RSVP_SListIter(it.list, it.next);
}
template <class Elem> bool operator!=(const RSVP_SLIST_ITER_S<Elem> &a, const RSVP_SLIST_ITER_S<Elem> &b)
{
    return a.at != b.at;
}
template <class Elem> RSVP_SLIST_ITER_S<Elem> begin(const RSVP_SLIST_S<Elem> &list)
{
    return RSVP_SListIter(&list, RSVP_SListFirst(list));
}
template <class Elem> RSVP_SLIST_ITER_S<Elem> end(const RSVP_SLIST_S<Elem> &list)
{
    return {&list, nullptr, nullptr};
}
