// Queries for a hop's node identifier, to the path computation component.
#pragma once
#include "include/rsvp_fwd.h"

// Writes the body of the query and gives its length and transaction number.
uint32_t RSVP_EncQueryNodeIdTLV(uint8_t *body, uint16_t *length, uint32_t *transactionNumber, uint32_t address,
                                uint32_t serviceNumber, RSVP_LOCAL_DATA_S *local);
