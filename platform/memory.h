// Memory accounts: every block belongs to a handle, which knows what is still allocated and where it was.
#pragma once
#include "platform/types.h"

uint32_t ZIB_HandleInitialize_Ex(uint32_t cid, uint32_t id, uint32_t size, uint32_t kind, Handle *out);
Handle QOD_HandleInitializeByCid(uint32_t cid);

// Closes the handle to new allocations. Blocks still allocated stay valid and can be freed later.
uint32_t ZIB_HandleFinalize(Handle handle);
uint32_t QOD_HandleFinalize(Handle handle);

uint32_t QOD_MemUserSizeGet(Handle handle); // bytes still allocated

// Uninitialised block, or null: no memory, size 0, or a closed handle.
void *ZIB_SimpleAlloc_F(Handle handle, uint32_t size, const char *file, uint32_t line);
void *ZIB_Malloc_F(Handle handle, uint8_t partition, uint32_t size, const char *file, uint32_t line);
void ZIB_Free_F(void *block, const char *file, uint32_t line); // null is ignored

inline uint8_t g_aucZibMemPt[2]; // the default partitions; without effect here
