// The lists and trees of the reliable message manager, and the end of its entries.
#include <compare>
#include <tuple>

#include "platform/channel_parts.h"
#include "platform/host.h"
#include "platform/memory.h"

namespace mmgr
{
static int Sign(std::strong_ordering order)
{
    return order < 0 ? -1 : order > 0;
}

static int CompareEqualKeys(const void *left, const void *right)
{
    const EqualKey &a = *static_cast<const EqualKey *>(left);
    const EqualKey &b = *static_cast<const EqualKey *>(right);
    if (int32_t order = a.inst->param.call.compare(a.inst, a.data, b.data))
        return order;
    return Sign(std::tie(a.isAnswerable, a.op, a.number, a.serial) <=>
                std::tie(b.isAnswerable, b.op, b.number, b.serial));
}
static int CompareDueKeys(const void *left, const void *right)
{
    const DueKey &a = *static_cast<const DueKey *>(left);
    const DueKey &b = *static_cast<const DueKey *>(right);
    return Sign(std::tie(a.at, a.serial) <=> std::tie(b.at, b.serial));
}
constexpr AVL3_TREE_INFO kEquals = {CompareEqualKeys, offsetof(Entry, key), offsetof(Entry, equalNode)};
constexpr AVL3_TREE_INFO kDue = {CompareDueKeys, offsetof(Entry, due), offsetof(Entry, dueNode)};

DLL &ListOf(MmgrInst *inst, Place place)
{
    return inst->lists[static_cast<size_t>(place)];
}
Entry *First(const MmgrInst *inst, Place place)
{
    return EntryOfLink(DLL_First(&inst->lists[static_cast<size_t>(place)]));
}
Entry *FirstDue(const MmgrInst *inst)
{
    return static_cast<Entry *>(QOD_AVL3_First(&inst->due, &kDue));
}

void Move(Entry *entry, Place place)
{
    MmgrInst *inst = entry->key.inst;
    if (entry->place != Place::Withdrawn)
        DLL_Delete(&ListOf(inst, entry->place), &entry->link);
    entry->place = place;
    if (place != Place::Withdrawn)
        DLL_Insert_In_Middle(&ListOf(inst, place), DLL_Last(&ListOf(inst, place)), &entry->link);
}

void SetDue(Entry *entry, uint64_t at)
{
    AVL3_TREE *tree = &entry->key.inst->due;
    QOD_AVL3_Delete(tree, entry, &kDue);
    entry->due = {at, entry->key.serial};
    QOD_AVL3_Insert_Or_Find(tree, entry, &kDue);
}
void ClearDue(Entry *entry)
{
    QOD_AVL3_Delete(&entry->key.inst->due, entry, &kDue);
}

void SetAnswerable(Entry *entry, bool isAnswerable)
{
    AVL3_TREE *tree = &entry->key.inst->equals;
    QOD_AVL3_Delete(tree, entry, &kEquals);
    entry->key.isAnswerable = isAnswerable;
    entry->key.number = isAnswerable ? entry->number : 0;
    if (entry->isMatchable)
        QOD_AVL3_Insert_Or_Find(tree, entry, &kEquals);
}

Entry *NextEqual(const EqualKey &key)
{
    auto *next = static_cast<Entry *>(AVL3_Find_Or_Find_Next(&key.inst->equals, &key, 1, &kEquals));
    return next && key.inst->param.call.compare(key.inst, key.data, next->key.data) == 0 ? next : nullptr;
}
Entry *FindEqual(MmgrInst *inst, const void *probe, bool isAnswerable, uint32_t op, uint32_t number)
{
    if (!inst->param.call.compare)
        return nullptr;
    Entry *found = NextEqual({inst, probe, isAnswerable, op, number, 0});
    return found && found->key.isAnswerable == isAnswerable && found->key.op == op ? found : nullptr;
}

static void Free(Entry *entry)
{
    MmgrInst *inst = entry->key.inst;
    if (inst->param.call.free)
        inst->param.call.free(inst, entry->key.op, DataOf(entry), inst->lib->local);
    ZIB_Free_F(entry, __FILE__, __LINE__);
}

static void Withdraw(Entry *entry)
{
    MmgrInst *inst = entry->key.inst;
    QOD_AVL3_Delete(&inst->equals, entry, &kEquals);
    ClearDue(entry);
    Move(entry, Place::Withdrawn);
}

void Release(Entry *entry)
{
    Withdraw(entry);
    if (entry->pins == 0)
        Free(entry);
}

void WithdrawTo(DLL *released, Entry *entry)
{
    Withdraw(entry);
    if (entry->pins == 0)
        DLL_Insert_In_Middle(released, DLL_Last(released), &entry->link);
}
void FreeAll(DLL *released)
{
    while (DLL_NODE *link = DLL_First(released)) {
        DLL_Delete(released, link);
        Free(EntryOfLink(link));
    }
}

void Unpin(Entry *entry)
{
    if (--entry->pins == 0 && entry->place == Place::Withdrawn)
        Free(entry);
}

void Discard(Entry *entry)
{
    if (entry->place != Place::Idle) {
        ZIB_Assert(__FILE__, __LINE__, "operation 0x%x is no probe", entry->key.op);
        return;
    }
    Move(entry, Place::Withdrawn);
    ZIB_Free_F(entry, __FILE__, __LINE__);
}

} // namespace mmgr
