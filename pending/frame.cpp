// Neutral answers in place of the packet printer.
#include "include/rsvp_pending.h"
#include "scheduler/rsvp_bas_dbg_classcont.h"

RSVP_PENDING void RSVP_DbgHeadNameInit(RSVP_LOCAL_DATA_S *) {}
