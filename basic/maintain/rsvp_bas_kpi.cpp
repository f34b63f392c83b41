// Counts the LSPs that are up by role and by the state of their protection, when the metric library asks: every five
// minutes for the LSP class, once a day for the CR-LSP class, whose values are sums of the same counts.
#include "basic/maintain/rsvp_bas_kpi.h"

#include <algorithm>
#include <array>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/detour/rsvp_bas_detour_query.h"
#include "basic/display/rsvp_bas_smp_statistics.h"
#include "basic/maintain/rsvp_bas_census.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_session.h"
#include "platform/text.h"

static constexpr RSVP_SOURCE_S kSource{1202, "rsvp_bas_kpi"};

// The values of the LSP class come in groups: ingress, transit, and in two of them egress.
enum : uint32_t {
    // Each value is the index of the ingress counter of its group, and the place of the role is
    // added to it: the transit LSPs with an idle P2MP bypass are at 10 + 1 = 11. Groups without
    // egress have just two places, so the next group starts right behind them; the last one ends
    // at index 17.
    P2P_LSPS = 0, // with egress
    P2P_BYPASS_IDLE = 3,
    P2P_BYPASS_IN_USE = 5,
    P2MP_LSPS = 7, // with egress
    P2MP_BYPASS_IDLE = 10,
    P2MP_IN_USE = 12,
    DETOUR_LSPS = 14,
    DETOUR_IN_USE = 16,
};
static constexpr uint32_t kIngress = 0; // places in a group
static constexpr uint32_t kTransit = 1;
static constexpr uint32_t kEgress = 2;

using LSP_COUNTS = std::array<uint32_t, RSVP_KPI_LSP_VALUES>;

// The order must match the array of sums in RSVP_KPIGetCrLspNum, and the number of names is also
// the number of values that a request must ask for.
static constexpr const char *kCrLspNames[] = {
    "Ingress Count",      "Transit Count",    "Egress Count",       "Total Count",
    "NotUsed Byp Cnt(I)", "InUse Byp Cnt(I)", "NotUsed Byp Cnt(T)", "InUse Byp Cnt(T)",
};

// Counting

// The group that counts the protection of the PSB, or RSVP_NONE.
static uint32_t ProtectionGroup(const RSVP_PSB_S *psb, bool isP2mp)
{
    // While the protection is not in use, a bound bypass counts as idle and an unbound PSB is not
    // counted. Once it is in use, a P2MP PSB goes to its single group whether bound or not. For
    // P2P a binding means a bypass; without one, an outgoing interface address at the PLR means a
    // detour.
    bool isBound = psb->frrInfo && psb->frrInfo->bindingId != 0;
    if ((psb->FastRerouteInUseFlag & RSVP_FRR_PLR_IN_USE) == 0)
        return !isBound ? RSVP_NONE : isP2mp ? P2MP_BYPASS_IDLE : P2P_BYPASS_IDLE;
    if (isP2mp)
        return P2MP_IN_USE;
    if (isBound)
        return P2P_BYPASS_IN_USE;
    return psb->frrInfo && psb->frrInfo->plrOutIfAddr != 0 ? DETOUR_IN_USE : RSVP_NONE;
}

// Adds to the counters and does not clear them. The count has to be exact, since the groups are
// fixed places in the array. A PSB without a counted protection is still a success.
uint32_t RSVP_KPICalcBypassInfoFromPsb(uint32_t *counters, uint32_t count, const RSVP_PSB_S *psb,
                                       const RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({counters, psb, session, local}) || count != RSVP_KPI_LSP_VALUES)
        return RSVP_ERR;
    uint32_t group = ProtectionGroup(psb, session->key.cType == RSVP_SESSION_P2MP);
    // These groups have no egress place: kEgress added to P2P_BYPASS_IDLE would be 3 + 2 = 5, the
    // ingress counter of P2P_BYPASS_IN_USE. The local variable takes that count and is thrown
    // away.
    uint32_t egress = 0; // is never protected
    if (group != RSVP_NONE)
        RSVP_IncCounterByLsrRole(&counters[group + kIngress], &counters[group + kTransit], &egress, psb->LsrRole,
                                 local);
    return RSVP_OK;
}

// Adds the PSBs of one session to counters that the caller has set to zero, so that several
// sessions can be summed in the same array. GMPLS sessions are left out without an error.
uint32_t RSVP_KPICalcLspNumFromSession(uint32_t *counters, uint32_t count, const RSVP_SESSIONENTRY_S *session,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({counters, session, local}) || count != RSVP_KPI_LSP_VALUES)
        return RSVP_ERR;
    if ((session->key.flags & RSVP_SESSION_GMPLS) != 0)
        return RSVP_OK;
    uint32_t *lsps = &counters[session->key.cType == RSVP_SESSION_P2MP ? P2MP_LSPS : P2P_LSPS];
    uint32_t *detours = &counters[DETOUR_LSPS];
    for (const RSVP_LSP_NODE_S &lsp : session->lspTree) {
        for (const RSVP_PSB_S &psb : lsp.psbTree) {
            // This test stands before all three counts, so a PSB that is not connected appears
            // neither as an LSP nor as protected nor as a detour.
            if (RSVP_IsPsbConnectSuccess(&psb) != 1)
                continue;
            RSVP_IncCounterByLsrRole(&lsps[kIngress], &lsps[kTransit], &lsps[kEgress], psb.LsrRole, local);
            RSVP_KPICalcBypassInfoFromPsb(counters, count, &psb, session, local);
            RSVP_GetDetourLspCnt(&detours[kIngress], &detours[kTransit], psb.LsrRole, &psb, local);
        }
    }
    return RSVP_OK;
}

// Samples

static uint32_t CheckRequest(uint32_t classId, uint32_t ownClass, uint32_t count, size_t ownCount,
                             RSVP_LOCAL_DATA_S *local)
{
    // The class is checked before the number of values, so a request for another class is reported
    // as such whatever its size. The number must be equal, not just large enough, because the
    // callers write exactly that many values.
    if (classId != ownClass)
        return RSVP_KPI_WRONG_CLASS;
    if (count == ownCount)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "The uiAttrNum is %u.", count);
    return RSVP_KPI_WRONG_ARGUMENT;
}

static PM_VALUE_S AsValue(uint32_t count)
{
    return {.one = 1, .three = 3, .value = count};
}

static void TraceCounts(const LSP_COUNTS &counts, RSVP_LOCAL_DATA_S *local)
{
    // "%d" writes at most 11 characters and the bar makes 12; sizeof also counts the terminating
    // zero, so 13 are reserved for each value. The sum of the written lengths thus stays below the
    // size of the buffer. Counts of 2, 0 and 1 begin the text with "2|0|1|".
    char text[RSVP_KPI_LSP_VALUES * sizeof("-2147483648|")];
    size_t used = 0;
    for (uint32_t count : counts)
        used += static_cast<size_t>(snprintf_truncated_s(text + used, sizeof(text) - used, "%d|", count));
    RSVP_TRACE(RSVP_DBG_TIMER, "rsvp lsp kpi info |%s", text);
}

uint32_t RSVP_KPIGetLspNum(uint32_t, uint32_t classId, void *ref, uint32_t, PM_VALUE_S *values, uint32_t count,
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ref, values, local}))
        return RSVP_KPI_WRONG_ARGUMENT;
    if (uint32_t ret = CheckRequest(classId, RSVP_KPI_CLASS_LSP, count, RSVP_KPI_LSP_VALUES, local); ret != RSVP_OK)
        return ret;
    // to_array makes an array of its own, so the counts do not depend on how long the result of
    // RSVP_CountLsps lives.
    const LSP_COUNTS counts = std::to_array(RSVP_CountLsps(local).kpi);
    TraceCounts(counts, local);
    // The values are filled in before the comparison, so they are complete even when PM_UNCHANGED
    // is returned.
    std::ranges::transform(counts, values, AsValue);
    if (std::ranges::equal(counts, local->maintain.kpiPrevious))
        return PM_UNCHANGED;
    // Only this callback writes kpiPrevious. The daily sample leaves it alone and so cannot hide a
    // change from the next five-minute one.
    std::ranges::copy(counts, local->maintain.kpiPrevious);
    return PM_NEW_VALUES;
}

// Folds the groups of P2P, P2MP and detours into eight values. With 4 P2P, 1 P2MP and 2 detour
// LSPs at the ingress, "Ingress Count" is 7. There is no comparison with an earlier sample here,
// so a valid request returns PM_NEW_VALUES.
uint32_t RSVP_KPIGetCrLspNum(uint32_t, uint32_t classId, void *ref, uint32_t, PM_VALUE_S *values, uint32_t count,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ref, values, local}))
        return RSVP_KPI_WRONG_ARGUMENT;
    if (uint32_t ret = CheckRequest(classId, RSVP_KPI_CLASS_CRLSP, count, std::size(kCrLspNames), local);
        ret != RSVP_OK)
        return ret;
    const LSP_COUNTS counts = std::to_array(RSVP_CountLsps(local).kpi);
    auto lsps = [&](uint32_t role) { return counts[P2P_LSPS + role] + counts[P2MP_LSPS + role]; };
    // Only for ingress and transit, as is inUse: with kEgress the index would run into the group
    // behind. DETOUR_IN_USE is not part of either sum.
    auto idle = [&](uint32_t role) { return counts[P2P_BYPASS_IDLE + role] + counts[P2MP_BYPASS_IDLE + role]; };
    auto inUse = [&](uint32_t role) { return counts[P2P_BYPASS_IN_USE + role] + counts[P2MP_IN_USE + role]; };
    uint32_t ingress = lsps(kIngress) + counts[DETOUR_LSPS + kIngress];
    uint32_t transit = lsps(kTransit) + counts[DETOUR_LSPS + kTransit];
    // No detours are added, because their group has no egress place; DETOUR_LSPS + kEgress is
    // already 16, the start of DETOUR_IN_USE.
    uint32_t egress = lsps(kEgress);

    const uint32_t sums[std::size(kCrLspNames)] = {
        ingress,        transit,         egress,         ingress + transit + egress,
        idle(kIngress), inUse(kIngress), idle(kTransit), inUse(kTransit),
    };
    std::ranges::transform(sums, values, AsValue);
    return PM_NEW_VALUES;
}

// Registration

enum : uint16_t { // how an object or attribute is named
    BY_NUMBER = 1,
    BY_TEXT = 2,
};

static PM_NAME_S Named(const char *text)
{
    PM_NAME_S name{.kind = BY_TEXT};
    snprintf_truncated_s(name.name, sizeof(name.name), "%s", text);
    return name;
}

// A missing library or a library without this class is traced but returned as RSVP_OK, as there is
// simply nothing to register. Only a null 'local' or a refused class is an error.
uint32_t RSVP_KpiRegisterLsp(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    void *lib = local->maintain.pmLib;
    if (!lib) {
        RSVP_TRACE(RSVP_DBG_ERROR, "PM lib handle is null.");
        return RSVP_OK;
    }
    if (uint32_t support = PM_METRY_GetSupportFlag(lib); (support & PM_SUPPORTS_LSP) == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Not Support Kpi. flag %u.", support);
        return RSVP_OK;
    }
    PM_HAStateNotify(static_cast<uint16_t>(local->RsvpWorkMode), lib);

    PM_CLASS_S lspClass{.id = RSVP_KPI_CLASS_LSP, .one = 1, .period = 300, .callback = RSVP_KPIGetLspNum};
    snprintf_truncated_s(lspClass.name, sizeof(lspClass.name), "RSVP-VR%u-%X", local->VrId, local->RsvpPid);
    // Object and attributes are added under the id of this class, so a refusal ends the
    // registration here. Later refusals are only traced, and the remaining attributes are still
    // tried.
    if (uint32_t ret = PM_METRY_RegisterClassFunc(lib, local->VrId, &lspClass); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to register class.");
        return ret;
    }

    PM_NAME_S object{.kind = BY_TEXT};
    int length = snprintf_truncated_s(object.name, sizeof(object.name), "RSVP-%X-CRLSP", local->RsvpPid);
    // The length includes the terminating zero: for PID 0x80 the name "RSVP-80-CRLSP" has 13
    // characters and the length is 14.
    object.length = static_cast<uint16_t>(length + 1);
    if (PM_METRY_AddObjectFuncEx(lib, local->VrId, lspClass.id, &object) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to add object.");
    // The attributes are numbered from 1, while the counters are indexed from 0.
    for (uint32_t number = 1; number <= RSVP_KPI_LSP_VALUES; number++) {
        PM_NAME_S attribute{.kind = BY_NUMBER, .length = sizeof(number)};
        attribute.number = number;
        if (PM_METRY_AddAttributeFuncEx(lib, local->VrId, lspClass.id, &object, &attribute) != RSVP_OK)
            RSVP_TRACE(RSVP_DBG_ERROR, "Failed to add object.");
    }
    return RSVP_OK;
}

// Expects that pmLib is set, which RSVP_KpiRegister checks before the call. A refused class ends
// it at once; a refused object or attribute raises an assertion and the rest goes on. The result
// is then that of the class option alone.
uint32_t RSVP_KpiRegisterCrLsp(uint32_t vrId, uint32_t classId, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kOption = 1;
    constexpr uint32_t kOptionValue = 1;
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    void *lib = local->maintain.pmLib;
    const PM_CLASS_S crLspClass{
        .id = classId, .name = "RSVP", .one = 1, .period = 86400, .callback = RSVP_KPIGetCrLspNum};
    if (uint32_t ret = PM_METRY_RegisterClassFunc(lib, vrId, &crLspClass); ret != RSVP_OK) {
        RSVP_ASSERT("the CR-LSP class is refused");
        return ret;
    }

    const PM_NAME_S object = Named("RSVP CRLSP");
    if (PM_METRY_AddObjectFuncEx(lib, vrId, classId, &object) != RSVP_OK)
        RSVP_ASSERT("the object of the CR-LSP class is refused");
    for (const char *name : kCrLspNames) {
        const PM_NAME_S attribute = Named(name);
        if (PM_METRY_AddAttributeFuncEx(lib, vrId, classId, &object, &attribute) != RSVP_OK)
            RSVP_ASSERT("the attribute %s is refused", name);
    }
    uint32_t ret = PM_METRY_SetClassOption(lib, vrId, classId, kOption, &kOptionValue, sizeof(kOptionValue));
    if (ret != RSVP_OK)
        RSVP_ASSERT("the option of the CR-LSP class is refused");
    return ret;
}

static uint32_t ReadSupport(RSVP_LOCAL_DATA_S *local)
{
    // Without a library the answer is 0, so no support bit is set and the callers need no test of
    // their own for reading the flags.
    uint32_t support = local->maintain.pmLib ? PM_METRY_GetSupportFlag(local->maintain.pmLib) : 0;
    RSVP_TRACE(RSVP_DBG_ERROR, "PM Support uiFlag:%u", support);
    return support;
}

// Needs the handle that RSVP_InitPmLib has stored. Unlike in RSVP_KpiRegisterLsp, a missing
// library or a failed notification of the work mode is an error here.
uint32_t RSVP_KpiRegister(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    uint32_t support = ReadSupport(local);
    void *lib = local->maintain.pmLib;
    if (!lib || PM_HAStateNotify(static_cast<uint16_t>(local->RsvpWorkMode), lib) != RSVP_OK)
        return RSVP_ERR;
    uint32_t vrId = 0;
    if (ZIB_GetEnvValue(ZIB_ENV_VIRTUAL_ROUTER, &vrId) != RSVP_OK)
        return RSVP_ERR;

    // The results of both registrations are dropped, so a refusal of one class does not keep the
    // other from being registered. The support bit of the LSP class is tested inside its own
    // function.
    if ((support & PM_SUPPORTS_CRLSP) != 0)
        RSVP_KpiRegisterCrLsp(vrId, RSVP_KPI_CLASS_CRLSP, local);
    RSVP_KpiRegisterLsp(local);
    return RSVP_OK;
}

uint32_t RSVP_KpiUnRegisteLsp(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (!local->maintain.pmLib)
        return RSVP_FAIL("Failed to init PM lib handle.");
    // The library is told the master role here, whatever RsvpWorkMode says, and before the class
    // is removed.
    PM_HAStateNotify(RSVP_ROLE_MASTER, local->maintain.pmLib);
    PM_METRY_UnRegisterClassFunc(local->maintain.pmLib, local->VrId, RSVP_KPI_CLASS_LSP);
    return RSVP_OK;
}

// Returns RSVP_OK even when there is nothing to unregister, so the teardown can call it without
// checks.
uint32_t RSVP_KpiUnRegisteCrLsp(uint32_t vrId, uint32_t classId, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}) && local->maintain.pmLib)
        PM_METRY_UnRegisterClassFunc(local->maintain.pmLib, vrId, classId);
    return RSVP_OK;
}

// The library

uint32_t RSVP_InitPmLib(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    Handle memory = local->frame.memHandles[RSVP_MEM_SIGNAL];
    const PM_PARAM_S param{local->RsvpPid, local->RsvpCid, memory, memory, 0xFF, local};
    local->maintain.pmLib = PM_InitLib(&param);
    if (!local->maintain.pmLib)
        return RSVP_FAIL("Failed to init PM lib handle.");
    // One of the two classes is enough. If neither is supported the call fails, but the handle
    // stays in pmLib until RSVP_PmLibDeInit destroys it.
    if ((ReadSupport(local) & (PM_SUPPORTS_LSP | PM_SUPPORTS_CRLSP)) == 0)
        return RSVP_FAIL("Not Support Kpi.");
    return RSVP_OK;
}

// Both classes are unregistered through the handle, so this has to happen before the library is
// destroyed. Clearing pmLib afterwards makes a second call return at once and lets the other
// functions see that the library is gone.
void RSVP_PmLibDeInit(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->maintain.pmLib)
        return;
    RSVP_KpiUnRegisteCrLsp(local->VrId, RSVP_KPI_CLASS_CRLSP, local);
    RSVP_KpiUnRegisteLsp(local);
    PM_DestroyLib(local->maintain.pmLib);
    local->maintain.pmLib = nullptr;
}
