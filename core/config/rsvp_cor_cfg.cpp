#include "core/config/rsvp_cor_cfg.h"

#include "basic/peers/rsvp_bas_cm_restore.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "platform/bytes.h"
#include "platform/config.h"
#include "platform/host.h"

static constexpr RSVP_SOURCE_S kSource{1051, "rsvp_cor_cfg"};

uint32_t RSVP_GetIfMtuFromDB(uint32_t ifIndex, uint32_t *mtu, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kMplsIfClass = 1059; // interface index, MPLS MTU
    if (RSVP_AnyNull({mtu, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Get Mpls Interface record by IfIndex  %u", ifIndex);

    uint32_t db = 0;
    ZIB_GetEnvValue(ZIB_ENV_DATABASE, &db);
    uint32_t select = 0;
    if (uint32_t ret = RSVP_BeginSelect(db, kMplsIfClass, {{0, ifIndex}}, &select)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "CMF_DBBeginSelect Failed! RetCode = %u.", ret);
        return ret;
    }
    uint8_t record[8] = {};
    CMF_DB_FETCH_S fetch = {sizeof(record), 1, sizeof(record), sizeof(record), record};
    uint32_t ret = CMF_DBFetchSelectRec(select, &fetch);
    CMF_DBEndSelect(select);

    if (ret != ZIB_OK && ret != CMF_DB_END)
        return RSVP_FAIL("Fetch Mpls Interface record for IfIndex %u fail.", ifIndex);
    if (ret == CMF_DB_END)
        RSVP_TRACE(RSVP_DBG_EVENT, "Read Mpls Interface record for IfIndex %u end.", ifIndex);
    *mtu = ret == ZIB_OK ? LoadBe32(record + 4) : 1500;
    return RSVP_OK;
}
