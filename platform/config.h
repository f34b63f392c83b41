// The configuration framework: requests with their atoms, responses, the database, and where the router's components
// are. A request is one flat block that may be copied byte by byte, kept, and answered later through the copy.
// Wrong use (a missing argument, an unknown handle) answers 1 and changes nothing.
#pragma once
#include "platform/types.h"

inline constexpr uint32_t CMF_REQ_HEADER_SIZE = 20; // a request begins with its length, 16 bits

enum : uint8_t { // byte 3 of a request
    CMF_REQ_CONFIG = 0,
    CMF_REQ_ACTION = 2,
    CMF_REQ_QUERY = 3,
};
enum : uint16_t { // operations of an atom
    CMF_OP_CREATE = 0,
    CMF_OP_SET = 1,
    CMF_OP_DELETE = 2,
    CMF_OP_REFRESH = 5,    // an item that exists is set again
    CMF_OP_DELETE_ALL = 6, // of the class
    CMF_OP_DISPLAY = 8,
    CMF_OP_GET_FIRST = 9, // of the tunnel table only
    CMF_OP_GET_NEXT = 10,
};

struct CMF_FIELD_S { // of a condition, host order
    uint8_t fieldId;
    uint8_t zero;
    uint16_t width; // 1, 2 or 4: a big-endian number at the start of the value, of which four bytes are readable
};

uint32_t CMF_GetTransType(const void *req); // the transaction type itself
uint32_t CMF_GetBlockNum(const void *req);  // the number of atoms itself
// The next atom per call; after the last one 0 and a null atom. A damaged atom gives 1 and ends the walk.
uint32_t CMF_GetNextAtom(void *req, void **atom);
uint32_t CMF_GetAtomOpCode(const void *atom, uint16_t *op);
uint32_t CMF_GetAtomSeq(const void *atom, uint16_t *seq);
uint32_t CMF_GetClassId(const void *atom, uint32_t *classId);
uint32_t CMF_GetRecData(const void *atom, const void **record); // null with result 0 when the atom carries none
uint32_t CMF_GetRecLen(const void *atom);                       // the bytes of that record
uint32_t CMF_GetCondNum(const void *atom, uint8_t *count);
uint32_t CMF_GetQueryNum(const void *atom, uint32_t *count); // the largest number of records in this batch
uint32_t CMF_GetTblFldCond(const void *atom, uint8_t index, const CMF_FIELD_S **field, const void **value);
uint32_t CMF_GetOptionSize(const void *req); // bytes of the continuation key, 0 in a first batch; 0xFFFF: damaged
// The continuation key as it was saved, at least 64 readable bytes; 1 when there is none.
uint32_t CMF_GetOptionData(const void *req, const void **data);

// A response belongs to the caller from CMF_CreateMsg until CMF_SndRspMsg or CMF_FreeMsg: both end it, also when
// sending fails.
struct CMF_RSP;
inline constexpr uint32_t CMF_RSP_KIND = 3; // the only kind of CMF_CreateMsg
inline constexpr uint32_t CMF_MORE = 2;     // code of CMF_SetRetCode: more records follow

uint32_t CMF_CreateMsg(const void *req, uint32_t kind, CMF_RSP **rsp);
uint32_t CMF_AddQueryRec(CMF_RSP **rsp, uint32_t code); // opens the answer to one atom
uint32_t CMF_AddRec(CMF_RSP **rsp, const void *record, uint32_t len, uint32_t classId);
uint32_t CMF_AddOptionData(CMF_RSP **rsp, const void *key, uint32_t len); // the first key of a response counts
uint32_t CMF_SetRetCode(CMF_RSP *rsp, uint32_t zero, uint32_t code);
uint32_t CMF_AddOpInfoArea(CMF_RSP **rsp, uint16_t op, uint32_t result, uint16_t seq);
uint32_t CMF_SndRspMsg(const void *req, CMF_RSP *rsp, uint32_t receiver, uint32_t zero); // 1: the requester is gone
void CMF_FreeMsg(CMF_RSP *rsp);                                                          // null is allowed

// The database. A selection walks in key order and reads each record as it is when it is fetched.
inline constexpr uint32_t CMF_DB_END = 0x202A0056; // no record is left

struct CMF_DB_COND_S {
    uint16_t count; // of the items that are used; a record must meet all of them
    uint16_t zero;
    struct {
        uint8_t field; // the 32-bit word of the record, counted from 0
        uint8_t zero[3];
        uint32_t oper;      // 0: equal
        uint8_t value[256]; // compared in its first four bytes, big-endian like the record
    } item[20];
};
struct CMF_DB_FIELDS_S {
    uint8_t all; // 0xFF
    uint8_t rest[258];
};
struct CMF_DB_FETCH_S {
    uint16_t recLen;
    uint16_t recNum; // records delivered: 1 or 0
    uint32_t bufSize;
    uint32_t bufSize2;
    void *data;
};
static_assert(sizeof(CMF_DB_COND_S) == 5284 && sizeof(CMF_DB_FIELDS_S) == 259);

// The number of the table that holds the records of a class.
constexpr uint32_t CMF_TableOfClass(uint32_t classId)
{
    return ((classId >> 15) & 0xE000) | (classId & 0x1FFF);
}

uint32_t CMF_DBBeginSelect(uint32_t db, uint32_t table, const CMF_DB_COND_S *cond, const CMF_DB_FIELDS_S *fields,
                           uint32_t *select); // a selection is never 0 or all ones
uint32_t CMF_DBFetchSelectRec(uint32_t select, CMF_DB_FETCH_S *fetch);
uint32_t CMF_DBEndSelect(uint32_t select);

// Where the router's components are. The output is untouched on failure.
uint32_t CMF_GetPIDByLocation(uint32_t type, uint32_t group, uint32_t lr, uint32_t vr, uint32_t location,
                              uint32_t *pid);
uint32_t CMF_GetCIDInLoc(uint32_t location, uint32_t pid, uint32_t *cid);
uint32_t LOC_GetLocationType(uint32_t location, uint32_t *type);
// Word 1 of the key is the logical router, word 6 the type of the socket service.
uint32_t SOCK_GetPidFromDbInSockIndx(const uint32_t key[7], uint32_t *pid);
