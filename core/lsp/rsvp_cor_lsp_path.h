// The routes of LSPs that went down, kept until a timer writes them to the diagnostic log.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_RecordLspPathWhenPsbDown(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
RSVP_LSP_DOWN_PATH_LOG_S *RSVP_CreateLspPathLogNode(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Appends the addresses and labels of the PSB's whole RRO, each followed by a space, as far as they fit.
uint32_t RSVP_RroToString(RSVP_PSB_S *psb, char *text, uint32_t size, RSVP_LOCAL_DATA_S *local);
// Appends an address or a label and a space; false when they do not fit.
bool RSVP_AppendRouteItem(char *text, uint32_t size, uint32_t value, bool isAddress);
uint32_t RSVP_CheckLspPathLogAlreadyExist(const RSVP_LSP_DOWN_PATH_LOG_S *record, RSVP_LOCAL_DATA_S *local);
// Frees the record and its text.
void RSVP_DeleteLogLspDownPathListNode(void *record);
