#include "platform/memory.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "platform/heap.h"
#include "platform/sim/memory.h"

// The tag of every block names its account and the line that asked for it, so that a leak can be told and a dead
// component cleared away.
namespace
{
struct Site {
    const char *file;
    uint32_t line;
};
constexpr uint32_t kSiteBits = 13;
Site sites[1 << kSiteBits]; // a hash table; the place 0 stands for every site that it has no room for

uint16_t PlaceOfSite(const char *file, uint32_t line)
{
    constexpr uint64_t kGoldenRatio = 0x9E3779B97F4A7C15;
    constexpr uint32_t kMostProbes = 32;
    const uint64_t hash = (reinterpret_cast<uintptr_t>(file) + (uint64_t{line} << 32)) * kGoldenRatio;
    for (uint32_t probe = 0; file && probe < kMostProbes; probe++) {
        const auto place = static_cast<uint16_t>(((hash >> (64 - kSiteBits)) + probe) % std::size(sites));
        Site &site = sites[place];
        if (site.file == file && site.line == line)
            return place;
        if (place != 0 && !site.file) {
            site = {file, line};
            return place;
        }
    }
    return 0;
}

struct Account {
    uint32_t cid;
    uint16_t generation; // the upper half of its handle: an old handle never names a new account
    bool isUsed;
    bool isOpen;
    uint64_t bytes;
};

std::vector<Account> accounts(1); // the place 0 is never used, so a handle is never 0
std::vector<uint16_t> freeAccounts;
std::unordered_map<uint32_t, uint32_t> allocationsToFailure; // by CID

Account *FindAccount(Handle handle)
{
    uint32_t place = static_cast<uint32_t>(handle) & 0xFFFF;
    if (place >= accounts.size())
        return nullptr;
    Account &account = accounts[place];
    return account.isUsed && account.generation == static_cast<uint32_t>(handle) >> 16 ? &account : nullptr;
}

uint16_t PlaceOf(const Account &account)
{
    return static_cast<uint16_t>(&account - accounts.data());
}

uint64_t traffic;
std::function<void(std::string_view, const std::string &)> onFree;

std::string PlaceOf(const heap::Tag *tag)
{
    const Site &site = sites[tag->site];
    return std::string(site.file ? site.file : "?") + ":" + std::to_string(site.line);
}

Handle OpenAccount(uint32_t cid)
{
    if (freeAccounts.empty()) {
        if (accounts.size() > UINT16_MAX)
            return Handle{0};
        freeAccounts.push_back(static_cast<uint16_t>(accounts.size()));
        accounts.emplace_back();
    }
    uint16_t place = freeAccounts.back();
    freeAccounts.pop_back();
    Account &account = accounts[place];
    account = {cid, static_cast<uint16_t>(account.generation + 1), true, true, 0};
    return Handle{static_cast<uint32_t>(account.generation) << 16 | place};
}

void DropIfDone(Account &account)
{
    if (account.isOpen || account.bytes != 0)
        return;
    account.isUsed = false;
    freeAccounts.push_back(PlaceOf(account));
}

void FreeBlock(heap::Tag *tag)
{
    if (onFree)
        onFree({reinterpret_cast<const char *>(tag + 1), tag->size}, PlaceOf(tag));
    accounts[tag->account].bytes -= tag->size;
    traffic++;
    heap::Give(tag);
}

std::vector<heap::Tag *> BlocksOf(uint32_t cid)
{
    std::vector<heap::Tag *> tags;
    if (AllocatedBytes(cid) == 0)
        return tags;
    heap::ForEach([&](heap::Tag *tag) {
        if (accounts[tag->account].cid == cid)
            tags.push_back(tag);
    });
    return tags;
}
} // namespace

uint32_t ZIB_HandleInitialize_Ex(uint32_t cid, uint32_t, uint32_t, uint32_t, Handle *out)
{
    if (!out)
        return ZIB_ERR;
    *out = OpenAccount(cid);
    return *out == Handle{0} ? ZIB_ERR : ZIB_OK;
}

Handle QOD_HandleInitializeByCid(uint32_t cid)
{
    return OpenAccount(cid);
}

uint32_t ZIB_HandleFinalize(Handle handle)
{
    if (handle == Handle{0})
        return ZIB_OK;
    Account *account = FindAccount(handle);
    if (!account || !account->isOpen)
        return ZIB_ERR;
    account->isOpen = false;
    DropIfDone(*account);
    return ZIB_OK;
}

uint32_t QOD_HandleFinalize(Handle handle)
{
    return ZIB_HandleFinalize(handle);
}

uint32_t QOD_MemUserSizeGet(Handle handle)
{
    const Account *account = FindAccount(handle);
    return account ? static_cast<uint32_t>(std::min<uint64_t>(account->bytes, UINT32_MAX)) : 0;
}

void *ZIB_SimpleAlloc_F(Handle handle, uint32_t size, const char *file, uint32_t line)
{
    Account *account = FindAccount(handle);
    if (!account || !account->isOpen || size == 0 || IsAllocationToFail(account->cid))
        return nullptr;
    heap::Tag *tag = heap::Take(size);
    if (!tag)
        return nullptr;
    tag->account = PlaceOf(*account);
    tag->site = PlaceOfSite(file, line);
    account->bytes += size;
    traffic++;
    return tag + 1;
}

void *ZIB_Malloc_F(Handle handle, uint8_t, uint32_t size, const char *file, uint32_t line)
{
    return ZIB_SimpleAlloc_F(handle, size, file, line);
}

void ZIB_Free_F(void *memory, const char *, uint32_t)
{
    if (!memory)
        return;
    heap::Tag *tag = static_cast<heap::Tag *>(memory) - 1;
    Account &account = accounts[tag->account];
    FreeBlock(tag);
    DropIfDone(account);
}

uint64_t MemoryTraffic()
{
    return traffic;
}

void OnFree(std::function<void(std::string_view, const std::string &)> watch)
{
    onFree = std::move(watch);
}

void FailAllocation(uint32_t cid, uint32_t n)
{
    if (n == 0)
        allocationsToFailure.erase(cid);
    else
        allocationsToFailure[cid] = n;
}

bool HasFailureToCome(uint32_t cid)
{
    return allocationsToFailure.contains(cid);
}

bool IsAllocationToFail(uint32_t cid)
{
    if (allocationsToFailure.empty())
        return false;
    auto left = allocationsToFailure.find(cid);
    if (left == allocationsToFailure.end() || --left->second != 0)
        return false;
    allocationsToFailure.erase(left);
    return true;
}

std::vector<std::string> AllocatedBlocks(uint32_t cid)
{
    std::vector<std::string> found;
    for (const heap::Tag *tag : BlocksOf(cid))
        found.push_back(PlaceOf(tag) + ", " + std::to_string(tag->size) + " bytes");
    std::sort(found.begin(), found.end());
    return found;
}

uint64_t AllocatedBytes(uint32_t cid)
{
    uint64_t bytes = 0;
    for (const Account &account : accounts)
        if (account.isUsed && account.cid == cid)
            bytes += account.bytes;
    return bytes;
}

void ReleaseMemory(uint32_t cid)
{
    FailAllocation(cid, 0);
    for (heap::Tag *tag : BlocksOf(cid))
        FreeBlock(tag);
    for (Account &account : accounts) {
        if (!account.isUsed || account.cid != cid)
            continue;
        account.isOpen = false;
        DropIfDone(account);
    }
}
