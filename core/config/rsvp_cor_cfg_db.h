// Settings that are read straight from the configuration database, when they are needed.
#pragma once
#include "include/rsvp_fwd.h"

struct CMF_DB_FETCH_S;

// Tables whose rows begin with two words: the key and the value.
struct RSVP_DB_TABLE_S {
    uint32_t number;
    uint16_t rowLength;
};
inline constexpr RSVP_DB_TABLE_S RSVP_DB_LMP_PEER{675, 13}; // name identifier: address
inline constexpr RSVP_DB_TABLE_S RSVP_DB_MPLS_IF{1059, 8};  // interface: MPLS MTU
inline constexpr RSVP_DB_TABLE_S RSVP_DB_CAPACITY{1283, 8}; // item: value
inline constexpr RSVP_DB_TABLE_S RSVP_DB_IF_TRACE{1909, 8}; // interface: trace handle
inline constexpr RSVP_DB_TABLE_S RSVP_DB_IP_TRACE{1910, 8}; // address: trace handle

enum RSVP_DB_OUTCOME : uint8_t {
    RSVP_DB_FOUND,
    RSVP_DB_NO_DATABASE,
    RSVP_DB_NO_SELECT,
    RSVP_DB_NO_ROW,
    RSVP_DB_NO_FETCH,
};
struct RSVP_DB_ROW_S {
    RSVP_DB_OUTCOME outcome;
    uint32_t code; // of the framework; 0 when the row was found
    uint32_t key;
    uint32_t value;
};
RSVP_DB_ROW_S RSVP_ReadDbRow(RSVP_DB_TABLE_S table, uint32_t key);

// The capacity values, at start of work.
uint32_t RSVP_RestorePAFFromDB(RSVP_LOCAL_DATA_S *local);
void RSVP_SetPafValue(const CMF_DB_FETCH_S *fetch, RSVP_LOCAL_DATA_S *local);

// The MPLS MTU that is stored for the interface, 1500 when there is none. 'mtu' is left as it is after a failure.
uint32_t RSVP_GetIfMtuFromDB(uint32_t ifIndex, uint32_t *mtu, RSVP_LOCAL_DATA_S *local);
