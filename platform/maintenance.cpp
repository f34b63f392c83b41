#include "platform/maintenance.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <span>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/maintenance_state.h"
#include "platform/sim/config.h"
#include "platform/sim/host.h"
#include "platform/sim/log.h"
#include "platform/sim/maintenance.h"
#include "platform/sim/registry.h"

namespace
{
constexpr uint32_t kMetricsFamily = 0x0F50; // upper half of the classes
constexpr uint32_t kDebugFamily = 0x0F51;
constexpr uint32_t kPeerStates = 0x0F510002; // every other class of the family asks for records
constexpr uint32_t kSyncFamily = 0x0F52;
constexpr uint32_t kMetricsTimer = 255; // tells the library's timer messages from the component's own
constexpr size_t kSyncRecords = 64;
constexpr uint32_t kShownBytes = 4096; // of one record
constexpr uint8_t kNoInterface = 255;

Maintenance *ServiceOf(const Component *component)
{
    return component ? Registry::Find<Maintenance>(IdKind::Maintenance, component->Home().Number()) : nullptr;
}

// Makes a library of the component and gives its handle.
template <class Lib> void *Adopt(std::map<uint32_t, Lib> &libs, IdKind kind, Lib lib)
{
    const uint32_t number = Registry::NewNumber(kind);
    Registry::Put(kind, number, &(libs[number] = std::move(lib)));
    return HandleOf(number);
}

template <class Lib> void Release(std::map<uint32_t, Lib> &libs, IdKind kind, const void *handle)
{
    Registry::Remove(kind, NumberOf(handle));
    libs.erase(NumberOf(handle));
}

Maintenance::MetricsLib *MetricsOf(const void *handle)
{
    return Registry::Find<Maintenance::MetricsLib>(IdKind::MetricsLib, NumberOf(handle));
}

Maintenance::MetricsClass *ClassOf(void *handle, uint32_t vr, uint32_t classId)
{
    Maintenance::MetricsLib *lib = MetricsOf(handle);
    const auto found = lib ? lib->classes.find({vr, classId}) : decltype(lib->classes.end()){};
    return lib && found != lib->classes.end() ? &found->second : nullptr;
}

bool PullValues(const Maintenance::MetricsLib &lib, Maintenance::MetricsClass &cls)
{
    std::vector<PM_VALUE_S> values(cls.attributes.size(), PM_VALUE_S{.one = 1, .three = 3});
    if (!cls.about.callback)
        return false;
    const uint32_t result =
        cls.about.callback(0, cls.about.id, &cls, 0, values.data(), static_cast<uint32_t>(values.size()), lib.local);
    if (result == PM_NEW_VALUES) {
        cls.values.clear();
        for (const PM_VALUE_S &value : values)
            cls.values.push_back(value.value);
    }
    return result == PM_NEW_VALUES || result == PM_UNCHANGED;
}

// One timer serves all classes of a library, at their greatest common period.
void ArmTimer(Maintenance::MetricsLib &lib)
{
    Loop &loop = lib.component->Home().GetLoop();
    loop.Cancel(lib.timer);
    uint32_t period = 0;
    for (const auto &[key, cls] : lib.classes)
        period = std::gcd(period, cls.about.period);
    if (period == 0)
        return;
    const auto tick = [&lib, &loop] {
        uint8_t message[16] = {};
        StoreBe32(message + 12, kMetricsTimer);
        loop.Post(lib.component->Cid(), DMS_IID_TIMER, kNoInterface, kNoInterface, lib.component->Cid(), message);
        ArmTimer(lib);
    };
    lib.timer = loop.After(std::chrono::seconds(period), tick, lib.component);
}

Maintenance::DebugLib *DebugOf(const void *handle)
{
    return Registry::Find<Maintenance::DebugLib>(IdKind::DebugLib, NumberOf(handle));
}

Maintenance::SyncLib *SyncOf(const void *handle)
{
    return Registry::Find<Maintenance::SyncLib>(IdKind::SyncLib, NumberOf(handle));
}

Loop::Time Now()
{
    const Loop *loop = Loop::Active();
    return loop ? loop->Now() : Loop::Time{};
}
} // namespace

Maintenance::Maintenance(Router &router) : number(router.Number())
{
    Registry::Put(IdKind::Maintenance, number, this);
}

Maintenance::~Maintenance()
{
    for (auto &[id, lib] : metrics) {
        lib.component->Home().GetLoop().Cancel(lib.timer);
        Registry::Remove(IdKind::MetricsLib, id);
    }
    for (const auto &[id, lib] : debug)
        Registry::Remove(IdKind::DebugLib, id);
    for (const auto &[id, lib] : sync)
        Registry::Remove(IdKind::SyncLib, id);
    if (Registry::Find<Maintenance>(IdKind::Maintenance, number) == this)
        Registry::Remove(IdKind::Maintenance, number);
}

std::vector<uint32_t> Maintenance::Sample(uint32_t cid, uint32_t classId)
{
    for (auto &[id, lib] : metrics)
        for (auto &[key, cls] : lib.classes)
            if (lib.component->Cid() == cid && lib.component->IsAlive() && key.second == classId) {
                const Component::Scope scope(*lib.component);
                return PullValues(lib, cls) ? cls.values : std::vector<uint32_t>{};
            }
    return {};
}

SyncRecord &Maintenance::SyncRecordOf(uint32_t pid, const std::string &key)
{
    const auto found = std::find_if(syncRecords.begin(), syncRecords.end(),
                                    [&](const SyncRecord &record) { return record.pid == pid && record.key == key; });
    if (found != syncRecords.end())
        return *found;
    if (syncRecords.size() == kSyncRecords)
        syncRecords.pop_front();
    return syncRecords.emplace_back(SyncRecord{.pid = pid, .key = key});
}

// --- Performance metrics ---

void *PM_InitLib(const PM_PARAM_S *param)
{
    auto *component = param ? Registry::Find<Component>(IdKind::Cid, param->cid) : nullptr;
    Maintenance *service = ServiceOf(component);
    if (!service) {
        WrongUse();
        return nullptr;
    }
    void *lib = Adopt(service->metrics, IdKind::MetricsLib,
                      {.home = service, .component = component, .local = param->local, .isMaster = false});
    component->OnEnd([lib] { PM_DestroyLib(lib); }); // a lost board does not do it
    return lib;
}

void PM_DestroyLib(void *handle)
{
    Maintenance::MetricsLib *lib = MetricsOf(handle);
    if (!lib)
        return;
    lib->component->Home().GetLoop().Cancel(lib->timer);
    Release(lib->home->metrics, IdKind::MetricsLib, handle);
}

uint32_t PM_METRY_GetSupportFlag(void *handle)
{
    const Maintenance::MetricsLib *lib = MetricsOf(handle);
    return lib ? lib->home->Supported() : 0;
}

uint32_t PM_METRY_RegisterClassFunc(void *handle, uint32_t vr, const PM_CLASS_S *cls)
{
    Maintenance::MetricsLib *lib = MetricsOf(handle);
    if (!lib || !cls || !cls->callback || cls->period == 0)
        return WrongUse();
    lib->classes[{vr, cls->id}] = {.about = *cls, .due = Now() + std::chrono::seconds(cls->period)};
    ArmTimer(*lib);
    return 0;
}

uint32_t PM_METRY_UnRegisterClassFunc(void *handle, uint32_t vr, uint32_t classId)
{
    Maintenance::MetricsLib *lib = MetricsOf(handle);
    if (!lib || lib->classes.erase({vr, classId}) == 0)
        return 1;
    ArmTimer(*lib);
    return 0;
}

uint32_t PM_METRY_AddObjectFuncEx(void *handle, uint32_t vr, uint32_t classId, const PM_NAME_S *object)
{
    return object && ClassOf(handle, vr, classId) ? 0 : WrongUse();
}

uint32_t PM_METRY_AddAttributeFuncEx(void *handle, uint32_t vr, uint32_t classId, const PM_NAME_S *object,
                                     const PM_NAME_S *attribute)
{
    Maintenance::MetricsClass *cls = ClassOf(handle, vr, classId);
    if (!cls || !object || !attribute)
        return WrongUse();
    cls->attributes.push_back(*attribute);
    return 0;
}

uint32_t PM_METRY_SetClassOption(void *handle, uint32_t vr, uint32_t classId, uint32_t, const void *value, uint32_t)
{
    return value && ClassOf(handle, vr, classId) ? 0 : WrongUse();
}

uint32_t PM_HAStateNotify(uint16_t role, void *handle)
{
    Maintenance::MetricsLib *lib = MetricsOf(handle);
    if (!lib)
        return WrongUse();
    lib->isMaster = role == 0;
    return 0;
}

uint32_t PM_IsPmClass(uint32_t classId)
{
    return classId >> 16 == kMetricsFamily;
}

uint32_t PM_ParsePmAtomBlock(const void *, void *)
{
    return 0;
}

uint32_t PM_ParsePmAtomBlockAction(const void *, void *)
{
    return 0;
}

// One record per class: its number, then the values of the last sample.
uint32_t PM_ParsePmAtomBlockQuery(const void *atom, void *handle, const void *, CMF_RSP **rsp)
{
    const Maintenance::MetricsLib *lib = MetricsOf(handle);
    uint32_t classId = 0;
    if (!lib || CMF_GetClassId(atom, &classId) != 0 || CMF_AddQueryRec(rsp, 0) != 0)
        return WrongUse();
    for (const auto &[key, cls] : lib->classes) {
        Bytes record = BeWords({cls.about.id});
        for (const uint32_t value : cls.values)
            AppendBe32(record, value);
        CMF_AddRec(rsp, record.data(), static_cast<uint32_t>(record.size()), classId);
    }
    return 0;
}

void PM_RecvTimerMsg(const void *, void *handle)
{
    Maintenance::MetricsLib *lib = MetricsOf(handle);
    if (!lib || !lib->isMaster)
        return;
    for (auto &[key, cls] : lib->classes) {
        if (cls.due > Now())
            continue;
        cls.due = Now() + std::chrono::seconds(cls.about.period);
        if (!PullValues(*lib, cls))
            ZIB_syslog(4, "no metrics of class 0x%x", cls.about.id);
    }
}

// --- Generic debug ---

uint32_t GENDBG_Initialize(const GENDBG_REG_S *registration, void **handle)
{
    Maintenance *service = ServiceOf(Loop::Current());
    if (!registration || !registration->row || !handle || !service)
        return WrongUse();
    void *lib = Adopt(service->debug, IdKind::DebugLib, {service, *registration});
    Loop::Current()->OnEnd([lib] { GENDBG_DeInitialize(lib); });
    *handle = lib;
    return 0;
}

uint32_t GENDBG_DeInitialize(void *handle)
{
    if (const Maintenance::DebugLib *lib = DebugOf(handle))
        Release(lib->home->debug, IdKind::DebugLib, handle);
    return 0;
}

uint32_t GENDBG_IsGendbgQueryMsg(const void *req)
{
    uint32_t classId = 0;
    const void *atom = PeekFirstAtom(req);
    return atom && CMF_GetClassId(atom, &classId) == 0 && classId >> 16 == kDebugFamily;
}

// One query: the type of record, and the words that name a record or a group of them.
struct DebugQuery {
    uint32_t id;
    bool isNamed;
    uint32_t params[5]; // host order, as the accessors read them
};

static DebugQuery ReadDebugQuery(const void *atom)
{
    DebugQuery query = {};
    uint8_t count = 0;
    CMF_GetCondNum(atom, &count);
    for (uint8_t i = 0; i < count; i++) {
        const CMF_FIELD_S *field = nullptr;
        const void *value = nullptr;
        if (CMF_GetTblFldCond(atom, i, &field, &value) != 0)
            break;
        if (field->fieldId == 1)
            query.id = LoadBe32(value);
        else if (field->fieldId >= 2 && field->fieldId <= 6) {
            query.params[field->fieldId - 2] = LoadBe32(value);
            query.isNamed = true;
        }
    }
    return query;
}

static void AddHexRecord(CMF_RSP **rsp, const void *elem, uint32_t len, uint32_t classId)
{
    static constexpr char kDigits[] = "0123456789abcdef";
    std::string text;
    const auto *bytes = static_cast<const uint8_t *>(elem);
    for (uint32_t i = 0; i < std::min(len, kShownBytes); i++) {
        text += kDigits[bytes[i] >> 4];
        text += kDigits[bytes[i] & 15];
    }
    CMF_AddRec(rsp, text.c_str(), static_cast<uint32_t>(text.size()), classId);
}

static void AddHelp(const Maintenance::DebugLib &lib, CMF_RSP **rsp, uint32_t classId)
{
    const GENDBG_DUMP_S *dump = lib.about.dump;
    const uint32_t request[6] = {1};
    char *text = nullptr;
    uint32_t len = 0;
    if (!dump || !dump->text || dump->text(request, request, &text, &len, lib.about.local) != 0 || !text)
        return;
    CMF_AddRec(rsp, text, static_cast<uint32_t>(strnlen(text, len)), classId);
    void *block = text;
    if (dump->release)
        dump->release(&block);
}

// Walks the records of one row. At most 'limit' go into this batch; the key of the last one carries the walk on.
static void AddRecords(const Maintenance::DebugLib &lib, const GENDBG_ROW_S &row, const DebugQuery &query,
                       const void *resume, uint32_t limit, CMF_RSP **rsp, uint32_t classId)
{
    RSVP_LOCAL_DATA_S *local = lib.about.local;
    const auto next = [&](void **elem, uint32_t *len, const void *key) {
        const uint32_t byKey = key ? 1 : 0;
        if (query.isNamed && row.childNext)
            row.childNext(query.params, 0, elem, len, key, byKey, local);
        else if (!query.isNamed && row.next)
            row.next(elem, len, key, byKey, local);
    };

    void *elem = nullptr;
    uint32_t len = 0;
    if (resume)
        next(&elem, &len, resume);
    else if (query.isNamed && row.childFirst)
        row.childFirst(query.params, 0, &elem, &len, local);
    else if (!query.isNamed && row.first)
        row.first(&elem, &len, local);

    for (uint32_t shown = 1; elem; shown++) {
        AddHexRecord(rsp, elem, len, classId);
        uint8_t key[64] = {};
        uint16_t keyLen = 0;
        void *following = elem;
        if (shown < limit) {
            next(&following, &len, nullptr);
        } else if (row.key && row.key(elem, key, &keyLen, key) == 0 && keyLen != 0 && keyLen <= sizeof(key)) {
            CMF_AddOptionData(rsp, key, keyLen);
            CMF_SetRetCode(*rsp, 0, CMF_MORE);
        }
        const bool isLast = following == elem; // a call that leaves its outputs alone ends the walk
        if (row.release)
            row.release(&elem);
        elem = isLast ? nullptr : following;
    }
}

static void AddStates(const Maintenance::DebugLib &lib, CMF_RSP **rsp, uint32_t classId)
{
    const std::span rows(static_cast<const GENDBG_STATE_ROW_S *>(lib.about.state),
                         lib.about.stateBytes / sizeof(GENDBG_STATE_ROW_S));
    for (const GENDBG_STATE_ROW_S &row : rows) {
        uint32_t cursor = 0;
        for (auto *get = row.first; get; get = row.next) {
            GENDBG_STATE_S record = {};
            if (get(&record, lib.about.local, &cursor) != 0)
                break;
            AddHexRecord(rsp, &record, sizeof(record), classId);
        }
    }
}

uint32_t GENDBG_ProcessQueryMsg(uint32_t sender, const void *req, void *handle)
{
    const Maintenance::DebugLib *lib = DebugOf(handle);
    const void *atom = PeekFirstAtom(req);
    CMF_RSP *rsp = nullptr;
    if (!lib || !atom || CMF_CreateMsg(req, CMF_RSP_KIND, &rsp) != 0)
        return WrongUse();

    uint32_t classId = 0;
    uint32_t limit = 0;
    const void *resume = nullptr;
    CMF_GetClassId(atom, &classId);
    CMF_GetQueryNum(atom, &limit);
    CMF_GetOptionData(req, &resume);
    CMF_AddQueryRec(&rsp, 0);
    const DebugQuery query = ReadDebugQuery(atom);
    const GENDBG_ROW_S *end = lib->about.row + lib->about.rowBytes / sizeof(GENDBG_ROW_S);
    const GENDBG_ROW_S *row =
        std::find_if(lib->about.row, end, [&](const GENDBG_ROW_S &candidate) { return candidate.id == query.id; });
    if (classId == kPeerStates)
        AddStates(*lib, &rsp, classId);
    else if (query.id == 0)
        AddHelp(*lib, &rsp, classId);
    else if (row != end)
        AddRecords(*lib, *row, query, resume, std::max(limit, 1U), &rsp, classId);
    return CMF_SndRspMsg(req, rsp, sender, 0);
}

// --- Data sync ---

void *DS_InitLib(const DS_PARAM_S *param)
{
    auto *component = param ? Registry::Find<Component>(IdKind::Cid, param->cid) : nullptr;
    Maintenance *service = ServiceOf(component);
    if (!service) {
        WrongUse();
        return nullptr;
    }
    void *lib = Adopt(service->sync, IdKind::SyncLib, {service});
    component->OnEnd([lib] { DS_DestroyLib(lib); });
    return lib;
}

void DS_DestroyLib(void *handle)
{
    if (const Maintenance::SyncLib *lib = SyncOf(handle))
        Release(lib->home->sync, IdKind::SyncLib, handle);
}

static SyncRecord *SyncRecordOf(const void *handle, uint32_t pid, const char *key, uint8_t len)
{
    const Maintenance::SyncLib *lib = SyncOf(handle);
    return lib && key ? &lib->home->SyncRecordOf(pid, std::string(key, strnlen(key, len))) : nullptr;
}

uint32_t DS_AddBeginTimeStamp(void *handle, uint32_t pid, const char *key, uint8_t len)
{
    SyncRecord *record = SyncRecordOf(handle, pid, key, len);
    if (!record)
        return WrongUse();
    record->begin = Now();
    return 0;
}

uint32_t DS_AddEndTimeStamp(void *handle, uint32_t pid, const char *key, uint8_t len)
{
    SyncRecord *record = SyncRecordOf(handle, pid, key, len);
    if (!record)
        return WrongUse();
    record->end = Now();
    return 0;
}

uint32_t DS_AddDataStatistics(void *handle, uint32_t pid, const char *key, uint8_t len, uint32_t kind, uint32_t value)
{
    SyncRecord *record = kind >= DS_ADDED && kind <= DS_REMOVED ? SyncRecordOf(handle, pid, key, len) : nullptr;
    if (!record)
        return WrongUse();
    (kind == DS_ADDED ? record->added : kind == DS_UPDATED ? record->updated : record->removed) += value;
    return 0;
}

uint32_t DS_IsDsClass(uint32_t classId)
{
    return classId >> 16 == kSyncFamily;
}

uint32_t DS_ProcDsCfgMsg(void *, const void *)
{
    return 0;
}
