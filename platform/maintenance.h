// Three small maintenance libraries: performance metrics, generic debug, and statistics of data synchronisation.
// Each claims the requests of its own family of classes.
#pragma once
#include "platform/types.h"

struct CMF_RSP;

// Performance metrics: the library keeps registered classes and pulls their values through a callback.
enum : uint32_t { // PM_METRY_GetSupportFlag
    PM_SUPPORTS_LSP = 0x1,
    PM_SUPPORTS_CRLSP = 0x2,
};
enum : uint32_t { // what a callback answers; everything else is a failure
    PM_NEW_VALUES = 0,
    PM_UNCHANGED = 5,
};

struct PM_PARAM_S {
    uint32_t pid;
    uint32_t cid;
    Handle memory;
    Handle memory2;
    uint32_t mark; // 0xFF
    RSVP_LOCAL_DATA_S *local;
};
struct PM_VALUE_S {
    uint8_t one;   // 1
    uint8_t three; // 3
    uint16_t zero;
    uint32_t value;
    uint32_t rest[3];
};
static_assert(sizeof(PM_VALUE_S) == 20);
using PM_CALLBACK = uint32_t (*)(uint32_t, uint32_t classId, void *ref, uint32_t, PM_VALUE_S *values, uint32_t count,
                                 RSVP_LOCAL_DATA_S *local);
struct PM_CLASS_S {
    uint32_t id;
    char name[32];
    uint32_t one; // 1
    uint32_t zero;
    uint32_t period; // seconds
    uint32_t reserved[4];
    PM_CALLBACK callback;
};
struct PM_NAME_S {   // of an object or an attribute
    uint16_t kind;   // 1 a number, 2 a text
    uint16_t length; // not used: texts are terminated
    union {
        char name[252];
        uint32_t number;
    };
};
static_assert(sizeof(PM_NAME_S) == 256);

void *PM_InitLib(const PM_PARAM_S *param);
void PM_DestroyLib(void *handle);
uint32_t PM_METRY_GetSupportFlag(void *handle);
uint32_t PM_METRY_RegisterClassFunc(void *handle, uint32_t vr, const PM_CLASS_S *cls); // again: replaces
uint32_t PM_METRY_UnRegisterClassFunc(void *handle, uint32_t vr, uint32_t classId);
uint32_t PM_METRY_AddObjectFuncEx(void *handle, uint32_t vr, uint32_t classId, const PM_NAME_S *object);
uint32_t PM_METRY_AddAttributeFuncEx(void *handle, uint32_t vr, uint32_t classId, const PM_NAME_S *object,
                                     const PM_NAME_S *attribute);
uint32_t PM_METRY_SetClassOption(void *handle, uint32_t vr, uint32_t classId, uint32_t option, const void *value,
                                 uint32_t len);
uint32_t PM_HAStateNotify(uint16_t role, void *handle); // samples are taken by the master only
uint32_t PM_IsPmClass(uint32_t classId);
uint32_t PM_ParsePmAtomBlock(const void *atom, void *handle);
uint32_t PM_ParsePmAtomBlockAction(const void *atom, void *handle);
uint32_t PM_ParsePmAtomBlockQuery(const void *atom, void *handle, const void *req, CMF_RSP **rsp);
void PM_RecvTimerMsg(const void *data, void *handle); // the timer message from byte 8 on

// Generic debug: shows the component's inner records byte for byte, through accessors that the component registers.
struct GENDBG_ROW_S { // one type of record; a missing accessor is null
    uint32_t id;
    uint32_t (*first)(void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local);
    uint32_t (*next)(void **elem, uint32_t *len, const void *key, uint32_t byKey, RSVP_LOCAL_DATA_S *local);
    uint32_t (*childFirst)(const void *params, uint32_t, void **elem, uint32_t *len, RSVP_LOCAL_DATA_S *local);
    uint32_t (*childNext)(const void *params, uint32_t, void **elem, uint32_t *len, const void *key, uint32_t byKey,
                          RSVP_LOCAL_DATA_S *local);
    uint32_t (*key)(const void *elem, void *key, uint16_t *len, const void *notNull);
    uint32_t (*release)(void **elem);
};
struct GENDBG_DUMP_S { // the text for a request whose first word is 1: the help
    uint32_t (*text)(const uint32_t *request, const void *notNull, char **text, uint32_t *len,
                     RSVP_LOCAL_DATA_S *local);
    uint32_t (*release)(void **text);
};
struct GENDBG_REG_S {
    const GENDBG_ROW_S *row; // the component keeps it until GENDBG_DeInitialize
    const GENDBG_DUMP_S *dump;
    uint32_t rowBytes; // size of the whole table
    Handle memory;
    RSVP_LOCAL_DATA_S *local;
    uint32_t stateBytes; // size of the table behind it
    const void *state;
};
uint32_t GENDBG_Initialize(const GENDBG_REG_S *registration, void **handle);
uint32_t GENDBG_DeInitialize(void *handle);
uint32_t GENDBG_IsGendbgQueryMsg(const void *req);                               // 1 when it is
uint32_t GENDBG_ProcessQueryMsg(uint32_t sender, const void *req, void *handle); // answers the request itself

// Data sync: when the verification of a peer's data began and ended, and what it changed.
enum : uint32_t { // kinds of DS_AddDataStatistics
    DS_ADDED = 1,
    DS_UPDATED = 2,
    DS_REMOVED = 3,
};
struct DS_PARAM_S {
    uint32_t pid;
    uint32_t cid;
    Handle memory;
    uint32_t zero[2];
};
void *DS_InitLib(const DS_PARAM_S *param);
void DS_DestroyLib(void *handle);
uint32_t DS_AddBeginTimeStamp(void *handle, uint32_t pid, const char *key, uint8_t len);
uint32_t DS_AddEndTimeStamp(void *handle, uint32_t pid, const char *key, uint8_t len);
uint32_t DS_AddDataStatistics(void *handle, uint32_t pid, const char *key, uint8_t len, uint32_t kind, uint32_t value);
uint32_t DS_IsDsClass(uint32_t classId);
uint32_t DS_ProcDsCfgMsg(void *handle, const void *req); // sends nothing: the component answers the request
