// Requests and responses of the configuration framework. This file alone knows how a request is laid out:
//   head       u16 length | u8 flags | u8 type | u32 request id | u16 transaction type | u16 atom count | u32 cursor
//              u16 option size | u16 0 | option bytes, padded to at least 64
//   atom       u16 size | u16 operation | u16 sequence | u8 condition count | u8 0 | u32 class | u32 query number
//              conditions | u32 record length | record bytes, padded to 4
//   condition  u8 field | u8 0 | u16 width in host order | value bytes, padded to a multiple of 4
#include "platform/config.h"

#include <algorithm>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/sim/config.h"
#include "platform/sim/host.h"
#include "platform/sim/log.h"
#include "platform/sim/registry.h"
#include "platform/sim/supervisor.h"

using namespace std::chrono_literals;

namespace
{
constexpr size_t kHeadSize = CMF_REQ_HEADER_SIZE;
constexpr size_t kAtomSize = 16;
constexpr size_t kOptionRoom = 64; // displays read a whole key without looking at its length
constexpr size_t kLongestOption = 4096;
constexpr uint32_t kMostBatches = 100000;
constexpr auto kAnswerTime = 90s; // a display may wait a minute for another component

constexpr size_t Padded(size_t size)
{
    return (size + 3) & ~size_t{3};
}

void PadTo(Bytes &bytes, size_t size)
{
    bytes.resize(std::max(size, Padded(bytes.size())));
}

const uint8_t *At(const void *block, size_t offset)
{
    return static_cast<const uint8_t *>(block) + offset;
}

size_t OptionSize(const void *req)
{
    return LoadBe16(At(req, 16));
}

size_t FirstAtom(const void *req)
{
    return kHeadSize + std::max(kOptionRoom, Padded(OptionSize(req)));
}

size_t ConditionSize(const uint8_t *condition)
{
    CMF_FIELD_S field;
    std::copy_n(condition, sizeof(field), reinterpret_cast<uint8_t *>(&field));
    return sizeof(field) + std::max<size_t>(4, Padded(field.width));
}

// The place of condition 'index', or of the record when that is the number of conditions; 0 when it lies outside.
size_t Locate(const uint8_t *atom, size_t index)
{
    const size_t size = LoadBe16(atom);
    size_t at = kAtomSize;
    for (size_t i = 0; i < index; i++) {
        if (at + sizeof(CMF_FIELD_S) > size || at + ConditionSize(atom + at) > size)
            return 0;
        at += ConditionSize(atom + at);
    }
    return at + 4 <= size ? at : 0;
}

bool IsSound(const uint8_t *atom, size_t room)
{
    if (room < kAtomSize || LoadBe16(atom) < kAtomSize || LoadBe16(atom) > room)
        return false;
    const size_t record = Locate(atom, atom[6]);
    return record != 0 && LoadBe32(atom + record) <= LoadBe16(atom) - record - 4;
}

Bytes EncodeAtom(const ConfigAtom &atom, uint16_t seq)
{
    Bytes bytes;
    AppendBe16(bytes, 0); // size, known at the end
    AppendBe16(bytes, atom.op);
    AppendBe16(bytes, seq);
    bytes.push_back(static_cast<uint8_t>(atom.conditions.size()));
    bytes.push_back(0);
    AppendBe32(bytes, atom.classId);
    AppendBe32(bytes, atom.queryNumber);
    for (const ConfigCondition &condition : atom.conditions) {
        const CMF_FIELD_S field = {condition.field, 0, static_cast<uint16_t>(condition.value.size())};
        const auto *raw = reinterpret_cast<const uint8_t *>(&field);
        bytes.insert(bytes.end(), raw, raw + sizeof(field));
        const size_t value = bytes.size();
        bytes.insert(bytes.end(), condition.value.begin(), condition.value.end());
        PadTo(bytes, value + 4);
    }
    AppendBe32(bytes, static_cast<uint32_t>(atom.record.size()));
    bytes.insert(bytes.end(), atom.record.begin(), atom.record.end());
    PadTo(bytes, 0);
    StoreBe16(bytes.data(), static_cast<uint16_t>(std::min<size_t>(bytes.size(), UINT16_MAX)));
    return bytes;
}

uint32_t RequestId(const void *req)
{
    return LoadBe32(At(req, 4));
}

ConfigFramework *Requester(const void *req)
{
    return Registry::Find<ConfigFramework>(IdKind::ConfigRequest, RequestId(req));
}

ConfigFramework *FrameworkAt(uint32_t location)
{
    const auto *router = Registry::Find<Router>(IdKind::Location, location);
    return router ? Registry::Find<ConfigFramework>(IdKind::Config, router->Number()) : nullptr;
}
} // namespace

Bytes EncodeRequest(const ConfigRequest &request, uint32_t requestId)
{
    Bytes bytes;
    AppendBe16(bytes, 0); // length, known at the end
    bytes.push_back(0);
    bytes.push_back(request.type);
    AppendBe32(bytes, requestId);
    AppendBe16(bytes, request.transType);
    AppendBe16(bytes, static_cast<uint16_t>(request.atoms.size()));
    AppendBe32(bytes, 0); // the cursor: nothing read
    AppendBe16(bytes, static_cast<uint16_t>(request.option.size()));
    AppendBe16(bytes, 0);
    bytes.insert(bytes.end(), request.option.begin(), request.option.end());
    PadTo(bytes, kHeadSize + kOptionRoom);

    uint16_t seq = 0;
    for (const ConfigAtom &atom : request.atoms) {
        const Bytes encoded = EncodeAtom(atom, ++seq);
        bytes.insert(bytes.end(), encoded.begin(), encoded.end());
    }
    if (bytes.size() > UINT16_MAX || request.option.size() > kLongestOption)
        return {};
    StoreBe16(bytes.data(), static_cast<uint16_t>(bytes.size()));
    return bytes;
}

uint32_t CMF_GetTransType(const void *req)
{
    return req ? LoadBe16(At(req, 8)) : WrongUse();
}

uint32_t CMF_GetBlockNum(const void *req)
{
    return req ? LoadBe16(At(req, 10)) : 0;
}

uint32_t CMF_GetNextAtom(void *req, void **atom)
{
    if (!req || !atom)
        return WrongUse();
    *atom = nullptr;
    auto *bytes = static_cast<uint8_t *>(req);
    const size_t length = LoadBe16(bytes);
    const size_t at = std::max<size_t>(LoadBe32(bytes + 12), FirstAtom(req));
    if (at == length)
        return 0;
    if (at > length || !IsSound(bytes + at, length - at)) {
        StoreBe32(bytes + 12, static_cast<uint32_t>(std::max(length, FirstAtom(req))));
        return WrongUse();
    }
    StoreBe32(bytes + 12, static_cast<uint32_t>(at + LoadBe16(bytes + at)));
    *atom = bytes + at;
    return 0;
}

const void *PeekFirstAtom(const void *req)
{
    if (!req || LoadBe16(req) <= FirstAtom(req))
        return nullptr;
    const uint8_t *atom = At(req, FirstAtom(req));
    return IsSound(atom, LoadBe16(req) - FirstAtom(req)) ? atom : nullptr;
}

uint32_t CMF_GetAtomOpCode(const void *atom, uint16_t *op)
{
    if (!atom || !op)
        return WrongUse();
    *op = LoadBe16(At(atom, 2));
    return 0;
}

uint32_t CMF_GetAtomSeq(const void *atom, uint16_t *seq)
{
    if (!atom || !seq)
        return WrongUse();
    *seq = LoadBe16(At(atom, 4));
    return 0;
}

uint32_t CMF_GetCondNum(const void *atom, uint8_t *count)
{
    if (!atom || !count)
        return WrongUse();
    *count = *At(atom, 6);
    return 0;
}

uint32_t CMF_GetClassId(const void *atom, uint32_t *classId)
{
    if (!atom || !classId)
        return WrongUse();
    *classId = LoadBe32(At(atom, 8));
    return 0;
}

uint32_t CMF_GetQueryNum(const void *atom, uint32_t *count)
{
    if (!atom || !count)
        return WrongUse();
    *count = LoadBe32(At(atom, 12));
    return 0;
}

uint32_t CMF_GetRecData(const void *atom, const void **record)
{
    if (!atom || !record)
        return WrongUse();
    const uint8_t *at = At(atom, Locate(At(atom, 0), *At(atom, 6)));
    *record = at != atom && LoadBe32(at) != 0 ? at + 4 : nullptr;
    return 0;
}

uint32_t CMF_GetRecLen(const void *atom)
{
    const void *record = nullptr;
    return CMF_GetRecData(atom, &record) == 0 && record ? LoadBe32(static_cast<const uint8_t *>(record) - 4) : 0;
}

uint32_t CMF_GetTblFldCond(const void *atom, uint8_t index, const CMF_FIELD_S **field, const void **value)
{
    if (!atom || !field || !value)
        return WrongUse();
    *field = nullptr;
    *value = nullptr;
    const size_t at = index < *At(atom, 6) ? Locate(At(atom, 0), index) : 0;
    if (at == 0)
        return WrongUse();
    *field = static_cast<const CMF_FIELD_S *>(static_cast<const void *>(At(atom, at)));
    *value = At(atom, at + sizeof(CMF_FIELD_S));
    return 0;
}

uint32_t CMF_GetOptionSize(const void *req)
{
    if (!req || LoadBe16(req) < FirstAtom(req))
        return 0xFFFF;
    return static_cast<uint32_t>(OptionSize(req));
}

uint32_t CMF_GetOptionData(const void *req, const void **data)
{
    if (!data)
        return WrongUse();
    const uint32_t size = CMF_GetOptionSize(req);
    *data = size == 0 || size == 0xFFFF ? nullptr : At(req, kHeadSize);
    return *data ? 0 : 1;
}

uint32_t CMF_CreateMsg(const void *req, uint32_t kind, CMF_RSP **rsp)
{
    if (!rsp)
        return WrongUse();
    *rsp = nullptr;
    if (!req || kind != CMF_RSP_KIND)
        return WrongUse();
    const ConfigFramework *framework = Requester(req);
    *rsp = new CMF_RSP{.live = framework ? framework->live : std::make_shared<uint32_t>(0),
                       .room = framework ? framework->responseRoom : SIZE_MAX};
    ++*(*rsp)->live;
    return 0;
}

uint32_t CMF_AddQueryRec(CMF_RSP **rsp, uint32_t code)
{
    if (!rsp || !*rsp)
        return WrongUse();
    (*rsp)->content.parts++;
    (*rsp)->content.code = code;
    return 0;
}

uint32_t CMF_AddRec(CMF_RSP **rsp, const void *record, uint32_t len, uint32_t classId)
{
    if (!rsp || !*rsp || (*rsp)->content.parts == 0 || (!record && len != 0))
        return WrongUse();
    if (len > (*rsp)->room)
        return 1;
    (*rsp)->room -= len;
    (*rsp)->content.records.push_back({classId, {At(record, 0), At(record, len)}});
    return 0;
}

uint32_t CMF_AddOptionData(CMF_RSP **rsp, const void *key, uint32_t len)
{
    if (!rsp || !*rsp || !key || len == 0 || len > kLongestOption)
        return WrongUse();
    if ((*rsp)->content.option.empty()) // a display may go on and offer the keys of what it shows no more
        (*rsp)->content.option.assign(At(key, 0), At(key, len));
    return 0;
}

uint32_t CMF_SetRetCode(CMF_RSP *rsp, uint32_t, uint32_t code)
{
    if (!rsp)
        return WrongUse();
    rsp->content.isMore = code == CMF_MORE;
    return 0;
}

uint32_t CMF_AddOpInfoArea(CMF_RSP **rsp, uint16_t op, uint32_t result, uint16_t seq)
{
    if (!rsp || !*rsp)
        return WrongUse();
    (*rsp)->content.results.push_back({op, result, seq});
    return 0;
}

uint32_t CMF_SndRspMsg(const void *req, CMF_RSP *rsp, uint32_t, uint32_t)
{
    if (!rsp)
        return WrongUse();
    ConfigResponse content = std::move(rsp->content);
    CMF_FreeMsg(rsp);
    if (!req)
        return WrongUse();
    const Component *sender = Loop::Current();
    content.requestId = RequestId(req);
    content.cid = sender ? sender->Cid() : 0;
    ConfigFramework *framework = Requester(req);
    return framework && framework->Accept(std::move(content)) ? 0 : 1;
}

void CMF_FreeMsg(CMF_RSP *rsp)
{
    if (rsp)
        --*rsp->live;
    delete rsp;
}

uint32_t CMF_GetPIDByLocation(uint32_t type, uint32_t, uint32_t, uint32_t, uint32_t location, uint32_t *pid)
{
    ConfigFramework *framework = FrameworkAt(location);
    const uint32_t found = framework ? framework->Places().PidOf(type) : 0;
    if (!pid || found == 0)
        return WrongUse();
    *pid = found;
    return 0;
}

uint32_t CMF_GetCIDInLoc(uint32_t location, uint32_t pid, uint32_t *cid)
{
    ConfigFramework *framework = FrameworkAt(location);
    const uint32_t found = framework ? framework->Places().CidIn(location, pid) : 0;
    if (!cid || found == 0)
        return WrongUse();
    *cid = found;
    return 0;
}

uint32_t LOC_GetLocationType(uint32_t location, uint32_t *type)
{
    ConfigFramework *framework = FrameworkAt(location);
    if (!framework || !type)
        return WrongUse();
    *type = framework->Places().LocationType(location);
    return 0;
}

uint32_t SOCK_GetPidFromDbInSockIndx(const uint32_t key[7], uint32_t *pid)
{
    auto *framework = key ? Registry::Find<ConfigFramework>(IdKind::Config, key[1]) : nullptr;
    const uint32_t found = framework ? framework->Places().PidOf(101) : 0;
    if (!pid || found == 0)
        return WrongUse();
    *pid = found;
    return 0;
}

ConfigFramework::ConfigFramework(Router &home)
    : router(home), db(home), deployment(home, db), ownCid(Registry::NewNumber(IdKind::Cid))
{
    Registry::Put(IdKind::Config, router.Number(), this);
}

ConfigFramework::~ConfigFramework()
{
    while (!waiting.empty())
        Forget(waiting.begin()->first);
    if (Registry::Find<ConfigFramework>(IdKind::Config, router.Number()) == this)
        Registry::Remove(IdKind::Config, router.Number());
}

uint32_t ConfigFramework::Send(uint32_t cid, const ConfigRequest &request)
{
    const uint32_t number = Registry::NewNumber(IdKind::ConfigRequest);
    const Bytes bytes = EncodeRequest(request, number);
    if (bytes.empty() || !router.GetLoop().Post(cid, DMS_IID_ORDINARY, 1, 0, ownCid, bytes))
        return 0;
    Registry::Put(IdKind::ConfigRequest, number, this);
    waiting[number];
    return number;
}

bool ConfigFramework::Take(uint32_t requestId, ConfigResponse *response)
{
    const auto found = waiting.find(requestId);
    if (found == waiting.end() || found->second.empty())
        return false;
    *response = std::move(found->second.front());
    found->second.pop_front();
    return true;
}

void ConfigFramework::Forget(uint32_t requestId)
{
    Registry::Remove(IdKind::ConfigRequest, requestId);
    waiting.erase(requestId);
}

bool ConfigFramework::Accept(ConfigResponse response)
{
    const auto found = waiting.find(response.requestId);
    if (found == waiting.end())
        return false;
    found->second.push_back(std::move(response));
    return true;
}

std::vector<uint32_t> ConfigFramework::WorkingCopies() const
{
    const auto *supervisor = Registry::Find<Supervisor>(IdKind::Supervisor, router.Number());
    std::vector<uint32_t> copies;
    for (const uint32_t pid : deployment.Instances())
        for (const auto &component : router.Components())
            if (component->Pid() == pid && component->IsAlive() &&
                (!supervisor || supervisor->IsWorking(component->Cid())))
                copies.push_back(component->Cid());
    return copies;
}

uint32_t ConfigFramework::MasterOf(uint32_t pid) const
{
    const auto *master = Registry::Find<Component>(IdKind::Pid, pid);
    return master ? master->Cid() : 0;
}

uint32_t ConfigFramework::MainCopy() const
{
    const std::vector<uint32_t> &instances = deployment.Instances();
    return instances.empty() ? 0 : MasterOf(instances.front());
}

std::string ConfigFramework::Leaks() const
{
    const std::string open = *live == 0 ? "" : std::to_string(*live) + " responses were neither sent nor freed\n";
    return open + db.Leaks();
}

ConfigClient::~ConfigClient()
{
    for (const uint32_t request : sent)
        framework.Forget(request);
}

void ConfigClient::Set(uint32_t classId, const Bytes &record)
{
    framework.Db().Put(classId, record);
    SendToAll(CMF_OP_SET, classId, record);
}

void ConfigClient::Remove(uint32_t classId, const Bytes &record)
{
    framework.Db().Erase(classId, record);
    SendToAll(CMF_OP_DELETE, classId, record);
}

void ConfigClient::RemoveAll(uint32_t classId)
{
    const std::vector<Bytes> records = framework.Db().Records(classId);
    for (const Bytes &record : records)
        framework.Db().Erase(classId, record);
    if (classId == 0x0905A41A || classId == 0x0904A3D5) { // the only ones that know this operation
        SendToAll(CMF_OP_DELETE_ALL, classId, {});
        return;
    }
    for (const Bytes &record : records)
        SendToAll(CMF_OP_DELETE, classId, record);
}

void ConfigClient::SendToAll(uint16_t op, uint32_t classId, const Bytes &record)
{
    for (const uint32_t cid : framework.WorkingCopies())
        if (const uint32_t request = framework.Send(cid, {CMF_REQ_CONFIG, {{op, classId, record}}}))
            sent.insert(request);
}

std::vector<ConfigResponse> ConfigClient::TakeAnswers()
{
    std::vector<ConfigResponse> answers;
    ConfigResponse answer;
    for (auto request = sent.begin(); request != sent.end();) {
        if (!framework.Take(*request, &answer)) {
            ++request;
            continue;
        }
        answers.push_back(std::move(answer));
        framework.Forget(*request);
        request = sent.erase(request);
    }
    return answers;
}

uint32_t ConfigClient::Target() const
{
    return target != 0 ? target : instance != 0 ? framework.MasterOf(instance) : framework.MainCopy();
}

bool ConfigClient::Ask(const ConfigRequest &request, ConfigResponse *response)
{
    const uint32_t copy = Target();
    const uint32_t number = framework.Send(copy, request);
    if (number == 0)
        return false;
    bool isAnswered = false;
    const auto isOver = [&] {
        isAnswered = framework.Take(number, response);
        return isAnswered || (request.type == CMF_REQ_QUERY && Target() != copy);
    };
    const bool hasEnded = framework.Home().GetLoop().RunUntil(isOver, kAnswerTime);
    framework.Forget(number);
    return isAnswered || (hasEnded && Ask(request, response));
}

ActionResult ConfigClient::Act(uint32_t classId, const Bytes &record, uint16_t op)
{
    ConfigResponse response;
    const bool isAnswered = Ask({CMF_REQ_ACTION, {{op, classId, record}}}, &response);
    return {isAnswered, std::move(response.results)};
}

bool ConfigClient::Next(const ConfigQuery &query, const Bytes &position, ConfigResponse *response)
{
    return Ask({CMF_REQ_QUERY, {{query.op, query.classId, {}, query.conditions, query.batch}}, position}, response);
}

ShowResult ConfigClient::Show(const ConfigQuery &query)
{
    ShowResult result{ShowEnd::TooManyBatches, {}, 0};
    Bytes position;
    while (result.batches < kMostBatches) {
        ConfigResponse response;
        if (!Next(query, position, &response)) {
            result.end = ShowEnd::NoAnswer;
            break;
        }
        result.batches++;
        result.records.insert(result.records.end(), response.records.begin(), response.records.end());
        if (!response.isMore || response.option == position) {
            result.end = response.isMore ? ShowEnd::Stuck : ShowEnd::Complete;
            break;
        }
        position = std::move(response.option);
    }
    return result;
}

ShowResult ConfigClient::ShowAll(const ConfigQuery &query)
{
    ShowResult all{ShowEnd::Complete, {}, 0};
    for (const uint32_t pid : std::vector(framework.Places().Instances())) {
        instance = pid;
        const ShowResult part = Show(query);
        all.records.insert(all.records.end(), part.records.begin(), part.records.end());
        all.batches += part.batches;
        if (part.end != ShowEnd::Complete)
            all.end = part.end;
    }
    instance = 0;
    return all;
}
