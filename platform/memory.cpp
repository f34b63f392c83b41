#include "platform/memory.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>
#include <vector>

#include "platform/sim/memory.h"

// Every block is a heap block of its own, so that the address sanitizer sees an overrun, with a header of 32 bytes in
// front. The header links the blocks of an account, so that a dead component can be cleared away.
namespace
{
// A link between blocks, turned over so that the leak sanitizer does not take it for a use of the block.
class HiddenLink
{
  public:
    struct Block *Get() const { return turned ? reinterpret_cast<struct Block *>(~turned) : nullptr; }
    void Set(struct Block *block) { turned = block ? ~reinterpret_cast<uintptr_t>(block) : 0; }

  private:
    uintptr_t turned = 0;
};

struct Block {
    HiddenLink newer;
    HiddenLink older;
    const char *file;
    uint32_t size;
    uint16_t account;
    uint16_t line;
};
static_assert(sizeof(Block) == 32 && sizeof(Block) % alignof(std::max_align_t) == 0);

struct Account {
    uint32_t cid;
    uint16_t generation; // the upper half of its handle: an old handle never names a new account
    bool isUsed;
    bool isOpen;
    uint64_t bytes;
    HiddenLink newest;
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
    account = {cid, static_cast<uint16_t>(account.generation + 1), true, true, 0, {}};
    return Handle{static_cast<uint32_t>(account.generation) << 16 | place};
}

void DropIfDone(Account &account)
{
    if (account.isOpen || account.newest.Get())
        return;
    account.isUsed = false;
    freeAccounts.push_back(PlaceOf(account));
}

void FreeBlock(Block *block)
{
    Account &account = accounts[block->account];
    Block *newer = block->newer.Get();
    Block *older = block->older.Get();
    (newer ? newer->older : account.newest).Set(older);
    if (older)
        older->newer.Set(newer);
    account.bytes -= block->size;
    traffic++;
    std::free(block);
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
    auto *block = static_cast<Block *>(std::malloc(sizeof(Block) + size));
    if (!block)
        return nullptr;

    Block *older = account->newest.Get();
    *block = {{}, account->newest, file, size, PlaceOf(*account), static_cast<uint16_t>(std::min(line, 0xFFFFu))};
    if (older)
        older->newer.Set(block);
    account->newest.Set(block);
    account->bytes += size;
    traffic++;
    return block + 1;
}

void *ZIB_Malloc_F(Handle handle, uint8_t, uint32_t size, const char *file, uint32_t line)
{
    return ZIB_SimpleAlloc_F(handle, size, file, line);
}

void ZIB_Free_F(void *memory, const char *, uint32_t)
{
    if (!memory)
        return;
    Block *block = static_cast<Block *>(memory) - 1;
    Account &account = accounts[block->account];
    FreeBlock(block);
    DropIfDone(account);
}

uint64_t MemoryTraffic()
{
    return traffic;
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
    for (const Account &account : accounts)
        if (account.isUsed && account.cid == cid)
            for (const Block *block = account.newest.Get(); block; block = block->older.Get())
                found.push_back(std::string(block->file ? block->file : "?") + ":" + std::to_string(block->line) +
                                ", " + std::to_string(block->size) + " bytes");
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
    for (Account &account : accounts) {
        if (!account.isUsed || account.cid != cid)
            continue;
        while (Block *block = account.newest.Get())
            FreeBlock(block);
        account.isOpen = false;
        DropIfDone(account);
    }
}
