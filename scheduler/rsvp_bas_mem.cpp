#include "include/rsvp_mem.h"

#include <cstring>

#include "include/rsvp_local.h"
#include "platform/host.h"
#include "platform/memory.h"

void RSVP_ReportNull(const char *file, uint32_t line)
{
    ZIB_Assert(file, line, "missing argument");
}

void *RSVP_AllocZeroed(RSVP_MEM_AREA area, size_t size, RSVP_LOCAL_DATA_S *local, const char *file, uint32_t line)
{
    if (size > UINT32_MAX)
        return nullptr;
    void *block = ZIB_SimpleAlloc_F(local->frame.memHandles[area], static_cast<uint32_t>(size), file, line);
    if (block)
        std::memset(block, 0, size);
    return block;
}

void RSVP_FreeBlock(void *block, const char *file, uint32_t line)
{
    ZIB_Free_F(block, file, line);
}

void RSVP_FreeSecret(char **text, RSVP_LOCAL_DATA_S *local)
{
    if (*text)
        explicit_bzero(*text, std::strlen(*text));
    RSVP_Free(text, local);
}
