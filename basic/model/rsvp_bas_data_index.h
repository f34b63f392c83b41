// A hash index beside the session tree: among a million sessions the tree misses the cache a dozen times, the index
// twice. It is only a short cut. It may leave a session out, so whoever finds nothing here asks the tree; thus neither
// a shortage of memory nor keys that are chosen to collide can do more than take the short cut away.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

void RSVP_IndexSession(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
void RSVP_UnindexSession(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
RSVP_SESSIONENTRY_S *RSVP_FindIndexedSession(const RSVP_SESSION_KEY_S &key, RSVP_LOCAL_DATA_S *local);
