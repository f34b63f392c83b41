// Admission of an LSP by its class type (RFC 4124 6.3), and the bandwidth that is reserved for that class type.
#include "core/config/rsvp_cor_dste.h"

#include <cmath>

#include "core/path/rsvp_cor_path.h"
#include "core/path/rsvp_cor_perr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_psb.h"

static constexpr RSVP_SOURCE_S kSource{1052, "rsvp_cor_dste"};

static constexpr uint32_t kHighestClassType = 7;
static constexpr uint32_t kLowestPriority = 7;

static bool IsEmpty(float bandwidth)
{
    return std::fabs(bandwidth) < 1e-6F;
}

static uint32_t CheckClassType(uint32_t classType, const RSVP_SESSION_ATTR_S *attr, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t priorities = local->config.teClassMap[classType];
    const bool hasSetup = (priorities >> attr->setupPriority & 1) != 0;
    const bool hasHolding = (priorities >> attr->holdingPriority & 1) != 0;
    if (hasSetup && hasHolding)
        return RSVP_OK;
    if (priorities == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "CT%d is not configed in class mapping\r\n", classType);
        return RSVP_DSTE_NO_CLASS_TYPE;
    }
    RSVP_TRACE(RSVP_DBG_ERROR, "CT%d %s prio is not in class mapping\r\n", classType,
               hasSetup ? "hold" : (hasHolding ? "setup" : "both"));
    if (hasSetup)
        return RSVP_DSTE_BAD_HOLDING_PRIORITY;
    return hasHolding ? RSVP_DSTE_BAD_SETUP_PRIORITY : RSVP_DSTE_BAD_PRIORITIES;
}

uint32_t RSVP_CheckTEClassMappingPrio(const RSVP_CLASSTYPE_S *classType, const RSVP_SESSION_ATTR_S *attr,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({classType, attr, local}))
        return RSVP_ERR;
    if (attr->setupPriority > kLowestPriority || attr->holdingPriority > kLowestPriority)
        return RSVP_FAIL("Invalid priority value:%u.\r\n", attr->setupPriority);
    if (classType->classType > kHighestClassType)
        return RSVP_ASSERT("there is no class type %u", classType->classType);

    for (uint32_t i = 0; i <= classType->classType; i++) {
        if (i == 0 && local->config.bcModel == RSVP_BC_EMAM) {
            RSVP_TRACE(RSVP_DBG_EVENT, "EMAM model no need to check CT0\r\n");
            continue;
        }
        if (uint32_t ret = IsEmpty(classType->bandwidth[i]) ? RSVP_OK : CheckClassType(i, attr, local))
            return ret;
    }
    return RSVP_OK;
}

uint32_t RSVP_CheckTEClassMapping(const RSVP_CLASSTYPE_S *classType, const RSVP_SESSION_ATTR_S *attr, uint32_t lsrRole,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({classType, attr, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Check ds-te class mapping\r\n");
    if (local->config.isDsteEnabled == 0)
        RSVP_TRACE(RSVP_DBG_EVENT, "Ds-te is not enabled, no need to check\r\n");
    else if (classType->count == 0)
        RSVP_TRACE(RSVP_DBG_EVENT, "CT number is 0, no need to check\r\n");
    else if (lsrRole == RSVP_LSR_EGRESS)
        RSVP_TRACE(RSVP_DBG_EVENT, "Egress no need to check\r\n");
    else
        return RSVP_CheckTEClassMappingPrio(classType, attr, local);
    return RSVP_OK;
}

// RFC 4124 6.5
static uint16_t ErrorValueOf(uint32_t misfit)
{
    switch (misfit) {
    case RSVP_DSTE_NO_CLASS_TYPE:
        return RSVP_DSTE_UNSUPPORTED_CLASS_TYPE;
    case RSVP_DSTE_BAD_SETUP_PRIORITY:
        return RSVP_DSTE_SETUP_NO_TE_CLASS;
    case RSVP_DSTE_BAD_HOLDING_PRIORITY:
        return RSVP_DSTE_HOLDING_NO_TE_CLASS;
    case RSVP_DSTE_BAD_PRIORITIES:
        return RSVP_DSTE_NEITHER_TE_CLASS;
    default:
        return RSVP_ERRVAL_NONE;
    }
}

uint32_t RSVP_ProcTEClassMapping(const RSVP_COMM_MSG_S *msg, uint32_t lsrRole, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const uint32_t misfit = RSVP_CheckTEClassMapping(&msg->path.classType, &msg->path.sessionAttr.head, lsrRole, local);
    if (misfit == RSVP_OK)
        return RSVP_OK;
    RSVP_SendPathErrMsgByCommMsg(msg, RSVP_ERR_DSTE, ErrorValueOf(misfit), msg->inIfAddr, local);
    return RSVP_ERR;
}

// A received Path brings the bandwidth in its TSpec, the tunnel manager brings it by class type.
static void ReconcileBandwidth(RSVP_COMM_MSG_S *msg, float *ofClassType, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SENDER_TSPEC_S &tspec = msg->path.senderTspec;
    const bool isEthernet = tspec.cType == RSVP_TSPEC_ETHERNET;
    float &rate = isEthernet ? tspec.ethernet.cir : tspec.bucket.rate;
    if (IsEmpty(*ofClassType)) {
        *ofClassType = rate;
        return;
    }
    rate = *ofClassType;
    const bool isGmpls = (msg->path.session.flags & RSVP_SESSION_GMPLS) != 0;
    if (!isEthernet && !isGmpls && RSVP_IsIngressPathMsg(msg, local) != 0)
        tspec.bucket.peakRate = rate;
}

uint32_t RSVP_ProcDsteBandWidth(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_CLASSTYPE_S &classType = msg->path.classType;
    if (classType.classType > kHighestClassType)
        return RSVP_ERR; // the check of the TE class refuses it
    if (classType.count > 1)
        return RSVP_OK;

    float &bandwidth = classType.bandwidth[classType.classType];
    ReconcileBandwidth(msg, &bandwidth, local);
    if (!IsEmpty(bandwidth)) {
        classType.count = 1;
    } else if (classType.count == 1 && RSVP_HasObject(msg->mask, RSVP_HAS_CLASSTYPE)) { // nothing to be constrained
        classType.count = 0;
        classType.classType = 0;
        RSVP_ClearObject(msg->mask, RSVP_HAS_CLASSTYPE);
    }
    return RSVP_OK;
}
