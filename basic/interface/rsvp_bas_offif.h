// The last address of each interface, kept beyond its entry: a PathErr for a Path that arrives on an interface without
// RSVP still names that address as the error node.
#pragma once
#include "include/rsvp_fwd.h"

// 'out' gets the record, or null without memory.
uint32_t RSVP_CreateOrUpdateOffLineIf(uint32_t ifIndex, uint32_t address, RSVP_OFFLINE_IF_S **out,
                                      RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyOffIfTree(RSVP_LOCAL_DATA_S *local);
