#include "platform/heap.h"

#include <condition_variable>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <mutex>
#include <thread>
#include <vector>

#include <malloc.h>
#include <sys/mman.h>

namespace heap
{
namespace
{
constexpr size_t kAlignment = alignof(std::max_align_t);
#ifdef __has_feature
#if __has_feature(address_sanitizer)
#define __SANITIZE_ADDRESS__ 1 // as g++ calls it
#endif
#endif
#ifdef __SANITIZE_ADDRESS__
constexpr uint32_t kLargestInSlab = 0;
#else
constexpr uint32_t kLargestInSlab = 2040;
#endif

// A link that is turned over, so that the leak sanitizer does not take it for a use of what it points to.
template <class Node> class HiddenLink
{
  public:
    Node *Get() const { return turned ? reinterpret_cast<Node *>(~turned) : nullptr; }
    void Set(Node *node) { turned = node ? ~reinterpret_cast<uintptr_t>(node) : 0; }

  private:
    uintptr_t turned;
};

// A list of nodes that have the links 'next' and 'previous'.
template <class Node> struct Chain {
    HiddenLink<Node> first;

    void Push(Node *node)
    {
        node->previous.Set(nullptr);
        node->next = first;
        if (first.Get())
            first.Get()->previous.Set(node);
        first.Set(node);
    }
    void Remove(Node *node)
    {
        (node->previous.Get() ? node->previous.Get()->next : first) = node->next;
        if (node->next.Get())
            node->next.Get()->previous = node->previous;
    }
};

// Large blocks

// malloc keeps small blocks apart that were freed, and merges them all when somebody asks for a large one: that took
// milliseconds in a process that had freed a million. So they are merged one by one.
[[maybe_unused]] const int mergesAtOnce = mallopt(M_MXFAST, 0);

struct Large {
    HiddenLink<Large> next;
    HiddenLink<Large> previous;
    uint64_t padding;
    Tag tag;
};
static_assert(sizeof(Large) % kAlignment == 0);

Chain<Large> larges;

Tag *TakeLarge(uint32_t size)
{
    auto *large = static_cast<Large *>(std::malloc(sizeof(Large) + size));
    if (!large)
        return nullptr;
    larges.Push(large);
    return &large->tag;
}

void GiveLarge(Tag *tag)
{
    Large *large = static_cast<Large *>(static_cast<void *>(tag + 1)) - 1;
    larges.Remove(large);
    std::free(large);
}

// Slabs

constexpr size_t kSlabSize = 64 << 10;
constexpr size_t kHugePage = 2 << 20;

struct Slot {
    Tag tag; // of size 0 while the slot is free
    Slot *nextFree;
};

// At a multiple of kSlabSize. The slots follow, and are touched only when they are first needed. The first block begins
// with a cache line, and with it all those whose slots are a multiple of one.
struct Slab {
    HiddenLink<Slab> next;
    HiddenLink<Slab> previous;
    Slot *firstFree;
    uint32_t slotSize;
    uint32_t touched; // bytes
    uint64_t taken;   // slots
    uint64_t padding[2];
};
static_assert((sizeof(Slab) + sizeof(Tag)) % 64 == 0);

constexpr uint32_t SlotSize(uint32_t size)
{
    return static_cast<uint32_t>((sizeof(Tag) + size + kAlignment - 1) / kAlignment * kAlignment);
}

Chain<Slab> withRoom[SlotSize(kLargestInSlab) / kAlignment + 1]; // by slot size
Chain<Slab> unused;
std::vector<Slab *> &AllSlabs()
{
    static auto &slabs = *new std::vector<Slab *>; // components may outlive the statics of this file
    return slabs;
}

Slot *SlotAt(Slab *slab, size_t offset)
{
    return static_cast<Slot *>(static_cast<void *>(reinterpret_cast<std::byte *>(slab) + offset));
}

bool IsFull(const Slab *slab)
{
    return !slab->firstFree && slab->touched + slab->slotSize > kSlabSize;
}

std::byte *MapHugePage()
{
    void *mapped = mmap(nullptr, 2 * kHugePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED)
        return nullptr;
    const size_t before = kHugePage - reinterpret_cast<uintptr_t>(mapped) % kHugePage;
    std::byte *page = static_cast<std::byte *>(mapped) + before;
    munmap(mapped, before);
    munmap(page + kHugePage, kHugePage - before);
    madvise(page, kHugePage, MADV_HUGEPAGE); // small pages do when there are none
    return page;
}

// The system clears a huge page when it is first touched, which holds up whoever does so for milliseconds. As soon as a
// process has grown beyond a few of them, a thread keeps some in stock that have been touched.
class Stock
{
  public:
    std::byte *Take()
    {
        constexpr uint32_t kTakenBeforeStart = 16;
        std::lock_guard lock(mutex);
        if (++taken == kTakenBeforeStart)
            std::thread([this] { Fill(); }).detach();
        if (count == 0)
            return MapHugePage();
        wanted.notify_one();
        return pages[--count];
    }

  private:
    void Fill()
    {
        std::unique_lock lock(mutex);
        for (std::byte *page = nullptr;;) {
            wanted.wait(lock, [this] { return count < std::size(pages); });
            lock.unlock();
            page = MapHugePage();
            if (!page)
                return;
            *static_cast<volatile std::byte *>(page) = std::byte{0};
            lock.lock();
            pages[count++] = page;
        }
    }

    std::mutex mutex; // guards all that follows
    std::condition_variable wanted;
    std::byte *pages[8];
    size_t count = 0;
    uint32_t taken = 0;
};

void AddHugePage()
{
    static auto &stock = *new Stock; // its thread runs to the end of the process
    std::byte *page = stock.Take();
    if (!page)
        return;
    for (size_t end = kHugePage; end > 0; end -= kSlabSize) {
        auto *slab = static_cast<Slab *>(static_cast<void *>(page + end - kSlabSize));
        unused.Push(slab);
        AllSlabs().push_back(slab);
    }
}

Slab *SlabWithRoom(uint32_t slotSize)
{
    Chain<Slab> &slabs = withRoom[slotSize / kAlignment];
    if (Slab *slab = slabs.first.Get())
        return slab;
    if (!unused.first.Get())
        AddHugePage();
    Slab *slab = unused.first.Get();
    if (!slab)
        return nullptr;
    unused.Remove(slab);
    *slab = {.slotSize = slotSize, .touched = sizeof(Slab)};
    slabs.Push(slab);
    return slab;
}

Tag *TakeSmall(uint32_t size)
{
    Slab *slab = SlabWithRoom(SlotSize(size));
    if (!slab)
        return nullptr;
    Slot *slot = slab->firstFree;
    if (slot) {
        slab->firstFree = slot->nextFree;
    } else {
        slot = SlotAt(slab, slab->touched);
        slab->touched += slab->slotSize;
    }
    slab->taken++;
    if (IsFull(slab))
        withRoom[slab->slotSize / kAlignment].Remove(slab);
    return &slot->tag;
}

void GiveSmall(Tag *tag)
{
    auto *slab = reinterpret_cast<Slab *>(reinterpret_cast<uintptr_t>(tag) / kSlabSize * kSlabSize);
    Chain<Slab> &slabs = withRoom[slab->slotSize / kAlignment];
    if (IsFull(slab))
        slabs.Push(slab);
    auto *slot = static_cast<Slot *>(static_cast<void *>(tag));
    *slot = {.nextFree = slab->firstFree};
    slab->firstFree = slot;
    if (--slab->taken != 0)
        return;
    slabs.Remove(slab);
    slab->touched = 0;
    unused.Push(slab);
}
} // namespace

Tag *Take(uint32_t size)
{
    Tag *tag = size <= kLargestInSlab ? TakeSmall(size) : TakeLarge(size);
    if (tag)
        tag->size = size;
    return tag;
}

void Give(Tag *tag)
{
    if (tag->size == 0)
        std::abort(); // freed twice: going on would hand the block out twice
    tag->size <= kLargestInSlab ? GiveSmall(tag) : GiveLarge(tag);
}

void ForEach(const std::function<void(Tag *tag)> &visit)
{
    for (Large *large = larges.first.Get(); large; large = large->next.Get())
        visit(&large->tag);
    for (Slab *slab : AllSlabs())
        for (size_t offset = sizeof(Slab); offset < slab->touched; offset += slab->slotSize)
            if (Tag &tag = SlotAt(slab, offset)->tag; tag.size != 0)
                visit(&tag);
}
} // namespace heap
