// The objects of the packet printer: their names, and one formatter for each kind that shows fields.
#pragma once
#include <array>

#include "include/rsvp_fwd.h"
#include "include/rsvp_object.h"

void RSVP_DbgHeadNameInit(RSVP_LOCAL_DATA_S *local); // names of the object classes

// Appends the fields of an object to the text that ends at 'out'. The object lies whole behind 'object'; 'room' counts
// the characters that still fit. RSVP_DBG_NO_ROOM, or RSVP_ERR for a malformed object, ends the print.
using RSVP_DBG_FORMATTER = uint32_t(const uint8_t *object, const RSVP_OBJ_HEAD_S *head, int32_t *room, char *out,
                                    RSVP_LOCAL_DATA_S *local);
struct RSVP_DBG_OBJ_ROW_S {
    uint32_t classNum;
    RSVP_DBG_FORMATTER *formatter;
};
extern const std::array<RSVP_DBG_OBJ_ROW_S, 29> g_RsvpDbgGetObjTable;

RSVP_DBG_FORMATTER RSVP_DbgGetObjContent; // by that table; nothing for a class without a row

RSVP_DBG_FORMATTER RSVP_DbgGetSessionObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetHopObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetIntergrityObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetTimeObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetErrorSpecObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetScopeObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetStyleObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetFlowSpecObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetFilterSpecObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetSendTspecObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetAdspecObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetResvConfObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetLabelObjContent;
RSVP_DBG_FORMATTER RSVP_DbgGetLabelRequestContent;
RSVP_DBG_FORMATTER RSVP_DbgGetExplicitPathContent;
RSVP_DBG_FORMATTER RSVP_DbgGetRecordRouteContent;
RSVP_DBG_FORMATTER RSVP_DbgGetSessionAttrContent;
RSVP_DBG_FORMATTER RSVP_DbgGetClassTypeContent;
RSVP_DBG_FORMATTER RSVP_DbgGetExtenClassContent;
RSVP_DBG_FORMATTER RSVP_DbgGetHelloClassContent;
RSVP_DBG_FORMATTER RSVP_DbgGetRescapeClassContent;
RSVP_DBG_FORMATTER RSVP_DbgGetCaplityClassContent;
RSVP_DBG_FORMATTER RSVP_DbgGetMsgIdClassContent;
RSVP_DBG_FORMATTER RSVP_DbgGetMsgIdAckClassContent;
RSVP_DBG_FORMATTER RSVP_DbgGetMsgIdListClassContent;
RSVP_DBG_FORMATTER RSVP_DbgGetLspAttributesClassContent;

// Appends 'text' when 'length' characters still fit.
uint32_t RSVP_FillDbgBuffer(char *out, int32_t *room, const char *text, uint32_t length);
