// Path and Recovery Path, and the objects that only they carry.
#pragma once
#include "include/rsvp_type_msg.h"

uint32_t RSVP_EncodePathMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint8_t *RSVP_EncodePathCapIpHeard(const RSVP_COMM_MSG_S *msg, uint8_t *packet, const uint16_t *totalLength,
                                   const RSVP_PATH_PART_S *path, RSVP_LOCAL_DATA_S *local);

// Routes. 'isSecondary' 1 writes the SERO or SRRO of a further leaf in place of the ERO or RRO.
uint32_t RSVP_EncERObjProc(const RSVP_ERO_INFO_S *ero, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncERObjProc_Ex(const RSVP_ERO_INFO_S *ero, uint8_t *place, uint16_t *length, uint32_t isSecondary,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRRObjProc(const RSVP_RRO_INFO_S *rro, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRRObjProc_Ex(const RSVP_RRO_INFO_S *rro, uint8_t *place, uint16_t *length, uint32_t isSecondary,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncXRObjProc(const RSVP_XRO_INFO_S *xro, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncDetourObjProc(const RSVP_DETOUR_INFO_S *detour, uint8_t *place, uint16_t *length,
                               RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_EncLabelRequestObjProc(const RSVP_LABEL_REQUEST_S *request, uint8_t *place, uint16_t *length,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncSessionAttribObjProc(const RSVP_SESSION_ATTR_S *attr, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local); // the name follows the record
uint32_t RSVP_EncFastRerouteObjProc(const RSVP_FAST_REROUTE_S *fastReroute, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLspTypeObjProc(uint32_t lspType, uint32_t isCompatible, uint8_t *place, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncPathCheckObjProc(const RSVP_PATH_CHECK_S *check, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncOrluAbilityObjProc(RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncP2mpTrafficOperObjProc(const uint32_t *trafficOper, uint8_t *place, uint16_t *length,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncGmplsInfoInPathMsg(const RSVP_COMM_MSG_S *msg, uint8_t *place, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *local);

// ADSPEC and its fragments. A fragment is appended through 'io'; RSVP_ERR when the record counts more than it can hold.
uint32_t RSVP_EncAdSpecObjProc(const RSVP_ADSPEC_S *adspec, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GeneralServiceProc(const RSVP_ADSPEC_S *adspec, RSVP_WRITER_S *io, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GuaranteedServiceProc(const RSVP_ADSPEC_S *adspec, RSVP_WRITER_S *io, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ControlledServiceProc(const RSVP_ADSPEC_S *adspec, RSVP_WRITER_S *io, RSVP_LOCAL_DATA_S *local);
