// The system supervisor: its orders and their answers, the status of partners, and CPU overload.
// An accessor on an order of another type gives 1 and leaves its output as it was.
#pragma once
#include "platform/types.h"

enum : uint8_t { // byte 3 of an order
    HAF_START_WORK = 8,
    HAF_PROMPT_PRIMARY = 9,
    HAF_STOP_PRIMARY = 10,
    HAF_NEW_BACKUP = 11,
    HAF_BACKUP_READY = 12, // of the component itself
    HAF_BACKUP_GONE = 13,
    HAF_PARTNER_STATUS = 16,
    HAF_STOP_WORK = 22,
    HAF_OVERLOAD_NOTICE = 23,
    HAF_OVERLOAD_LEVEL = 150,
};
enum : uint16_t { // roles of start work
    HAF_ROLE_MASTER = 0,
    HAF_ROLE_SLAVE = 1,
};

uint32_t HAF_GetHaRole(const void *msg, uint16_t *role);
uint32_t HAF_GetBackupCompCid(const void *msg, uint32_t *cid);
uint32_t HAF_GetNewBackupCause(const void *msg, uint32_t *cause);

struct HAF_PARTNER_S {
    uint32_t id;
    uint32_t status; // 0 available, 1 not
    uint32_t subStatus;
    uint32_t zero;
    uint32_t cause;
};
uint32_t HAF_GetPartnerInfo(const void *msg, HAF_PARTNER_S *partner);

uint32_t HAF_SendNewBackupAck(const void *msg);
uint32_t HAF_SendBackupGoneAck(const void *msg);
uint32_t HAF_PartnerStatusAck(const void *msg);

// 'ret' is 0 or all ones. The stop-work answer names the sender of start work, the others the component itself.
uint32_t HAF_SendStartWorkRsp(uint32_t cid, uint32_t ret);
uint32_t HAF_SendPromptPrimaryRsp(uint32_t cid, uint32_t ret);
uint32_t HAF_SendStopPrimaryRsp(uint32_t cid, uint32_t ret);
uint32_t HAF_SendStopWorkRsp(uint32_t cid, uint32_t ret);
uint32_t HAF_SendBackupReady(uint32_t cid, uint32_t ret);

struct HAF_SUBS_S {
    uint16_t kind; // 2
    uint16_t zero;
};
// Posts the current status of each partner that is known, and then every change. Repeating a subscription posts the
// status again. Unknown partners are accepted too.
uint32_t HAF_Subscribe(uint32_t cid, const HAF_SUBS_S *how, uint32_t count, const uint32_t *ids);
uint32_t HAF_UnSubscribe(uint32_t cid, const HAF_SUBS_S *how, uint32_t count, const uint32_t *ids);

uint32_t SSP_JoinNmCgroupByCid(uint32_t cid);
uint32_t SSP_SubscribeCpuReliOvLoad(uint32_t cid, uint32_t on);
uint32_t SSP_SetThreshold(uint32_t cid, uint32_t percent, uint32_t region);
uint32_t SSP_JudgeInThreshold(uint32_t cid, uint32_t region);     // 1: the load is low enough, jobs may run
uint32_t SSP_CpuReliOverLoadLevel(uint32_t cid, uint32_t *level); // 0 idle to 5
uint32_t SSP_OverLoadAck(const void *msg, RSVP_LOCAL_DATA_S *local);
uint32_t SSP_OverLoadGetType(const void *msg, uint32_t *type, uint32_t *state);
