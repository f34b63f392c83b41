// Pools of identifiers. They are given in rising order and reused only after the range has been gone through, so that
// a late answer does not meet a new owner. The round goes on behind the highest identifier that was reserved.
#pragma once
#include "platform/types.h"

struct IdPool;

enum : uint32_t { // answers of the pools: each success has a number of its own
    GRESM_POOL_CREATED = 3,
    GRESM_ALLOCATED = 7,
    GRESM_NO_POOL = 8,
    GRESM_RESERVED = 9,
    GRESM_OUTSIDE = 10,
    GRESM_EXHAUSTED = 13,
    GRESM_TAKEN = 14,
};
uint32_t GRESM_CreatePool(Handle memory, uint32_t first, uint32_t last, IdPool **out);
uint32_t GRESM_AllocOneResID(IdPool *pool, uint32_t *id);
uint32_t GRESM_SpecifyAllocOneResID(IdPool *pool, uint32_t id);
uint32_t GRESM_FreeOneResID(IdPool *pool, uint32_t id);
uint32_t GRESM_TakenCount(const IdPool *pool);
uint32_t GRESM_SetStep(IdPool *pool, uint32_t step);
uint32_t GRESM_DestroyPool(Handle memory, IdPool *pool);
