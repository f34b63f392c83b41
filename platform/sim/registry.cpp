/*
 * Maps kind and number to untyped pointers in the registry installed last, which the static calls
 * reach. Registries nest, so they must be destroyed in reverse order of construction.
 */
#include "platform/sim/registry.h"

static Registry *installed;

static uint64_t PlaceOf(IdKind kind, uint32_t number)
{
    // The kind fills the upper 32 bits, so equal numbers of different kinds stay apart.
    return static_cast<uint64_t>(kind) << 32 | number;
}

Registry::Registry() : outer(installed)
{
    installed = this;
}

Registry::~Registry()
{
    installed = outer;
}

void Registry::Put(IdKind kind, uint32_t number, void *object)
{
    if (installed)
        installed->objects[PlaceOf(kind, number)] = object;
}

void Registry::Remove(IdKind kind, uint32_t number)
{
    if (installed)
        installed->objects.erase(PlaceOf(kind, number));
}

uint32_t Registry::NewNumber(IdKind kind)
{
    if (!installed)
        return 0;
    uint32_t &last = installed->lastNumber[kind];
    // Skips numbers that Put was given directly.
    do
        last++;
    while (installed->objects.contains(PlaceOf(kind, last)));
    return last;
}

void *Registry::FindObject(IdKind kind, uint32_t number)
{
    if (!installed)
        return nullptr;
    auto at = installed->objects.find(PlaceOf(kind, number));
    return at == installed->objects.end() ? nullptr : at->second;
}
