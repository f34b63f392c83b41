// The encoders of objects that several messages carry. Each writes one object at 'place', adds its length to the
// running length and returns RSVP_OK; a refused object is not counted and returns RSVP_ERR.
#pragma once
#include "include/rsvp_type_msg.h"

uint32_t RSVP_EncSessionObjProc(const RSVP_SESSION_KEY_S *session, uint8_t *place, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncSenderTemplateObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *place, uint16_t *length,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncFilterspecObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *filterSpec, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2P_EncFilterspecObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *filterSpec, uint8_t *place, uint16_t *length,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRsvpHopObjProc(const RSVP_HOP_S *hop, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncTimeValuesObjProc(const uint32_t *refreshPeriod, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncErrorSpecObjProc(const RSVP_ERROR_SPEC_S *error, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncStyleObjProc(const RSVP_STYLE_S *style, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncFlowSpecObjProc(const RSVP_FLOWSPEC_S *flowSpec, uint8_t *place, uint16_t *length,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillFlowspecObjTSpec(uint8_t *body, const RSVP_FLOWSPEC_S *flowSpec, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncSenderTspecObjProc(const RSVP_SENDER_TSPEC_S *tspec, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncGmplsEthSenderTspecObjProc(const RSVP_ETHERNET_TSPEC_S *tspec, uint8_t *place, uint16_t *length,
                                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncGmplsEthFlowSpecObjProc(const RSVP_ETHERNET_TSPEC_S *tspec, uint8_t *place, uint16_t *length,
                                         RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLabelObjProc(const RSVP_LABEL_S *label, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLabelSetObjProc(const RSVP_LABEL_SET_S *sets, uint8_t *place, uint16_t *length,
                                 RSVP_LOCAL_DATA_S *local); // of the record: one per action
uint32_t RSVP_EncResvConfirmObj(const uint32_t *receiver, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncDownReasonObject(const RSVP_DOWN_REASON_S *reason, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
void RSVP_EncRsvpDiagnoseInfoObjProc(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                     RSVP_LOCAL_DATA_S *local); // PathTear
uint32_t RSVP_EncGmplsUpStreamLabelObjProc(const RSVP_LABEL_S *label, uint8_t *place, uint16_t *length,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncGmplsProtectionObjProc(const RSVP_PROTECTION_S *protection, uint8_t *place, uint16_t *length,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncGmplsNotifyRequestObjProc(const uint32_t *notifyNode, uint8_t *place, uint16_t *length,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncGmplsAdminStatusObjProc(const uint32_t *adminStatus, uint8_t *place, uint16_t *length,
                                         RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncGmplsPolicyObjProc(const RSVP_POLICY_DATA_S *policy, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_ADMIN_STATUS_BITS = 0x80000007; // reflect, testing, down, deletion: no other is sent

// Objects that were received and are sent on as they came. 'room' is what is left for objects. 'place' moves after the
// last one. The running length has grown by a refused object too.
uint32_t RSVP_EncUnknownObjects(const RSVP_COMM_MSG_S *msg, uint8_t **place, uint32_t room, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local);
// All of them where the record is marked with any: what a message encoder calls.
uint32_t RSVP_EncKeptObjects(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncUnknownObjProc(const RSVP_UNKNOWN_OBJ_S *object, uint8_t *place, uint32_t room, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local);

// Writes an object whose body is stored as it was received: the common part of the two above and of LSP_ATTRIBUTES.
uint32_t RSVP_EncStoredObject(RSVP_OBJ_HEAD_S head, const uint8_t *body, uint8_t *place, uint32_t room,
                              uint16_t *length);
