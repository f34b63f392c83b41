// The life of an LSP.
#pragma once
#include "include/rsvp_fwd.h"

// Frees the record and its text.
void RSVP_DeleteLogLspDownPathListNode(void *record);
