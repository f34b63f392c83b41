// The configuration database, and the rows in it that tell a component where its peers are.
#include <algorithm>
#include <cstring>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/sim/config.h"
#include "platform/sim/host.h"
#include "platform/sim/log.h"
#include "platform/sim/registry.h"

namespace
{
struct KeyPart {
    size_t from;
    size_t len;
};
struct KeyRule {
    uint32_t table;
    KeyPart parts[2];
};

// What identifies a record. A class without a row goes by its first word.
constexpr KeyRule kKeys[] = {
    {731, {{0, 20}}},                         // peers: type, group, logical and virtual router, PID
    {46, {{0, 16}}},                          // peers by logical router: type, PID, group, router
    {48, {{0, 20}}},                          // peers by location: the same and the virtual router
    {1722, {{0, 4}, {20, 4}}},                // instances by interface: type, interface
    {CMF_TableOfClass(0x0D34A57C), {{0, 8}}}, // verification switch
    {CMF_TableOfClass(0x0904B0AD), {{8, 4}}}, // bypass attributes
    {CMF_TableOfClass(0x0C25BFA0), {{0, 0}}}, // diagnosis switch: one record, whose only word is the setting
    {CMF_TableOfClass(0x1905AAE6), {{0, 0}}}, // the same for the micro-CAR capability
};

Bytes KeyOf(uint32_t table, const Bytes &record)
{
    static constexpr KeyRule kFirstWord = {0, {{0, 4}}};
    const auto *rule = std::find_if(std::begin(kKeys), std::end(kKeys),
                                    [table](const KeyRule &candidate) { return candidate.table == table; });
    Bytes key;
    for (const KeyPart &part : (rule == std::end(kKeys) ? kFirstWord : *rule).parts) {
        const size_t from = std::min(part.from, record.size());
        const size_t to = std::min(part.from + part.len, record.size());
        key.insert(key.end(), record.begin() + static_cast<ptrdiff_t>(from),
                   record.begin() + static_cast<ptrdiff_t>(to));
    }
    return key;
}

enum : uint32_t { // classes of the deployment rows
    CLASS_PEER = 0x0D30A2DB,
    CLASS_PEER_BY_ROUTER = 0x0D30A02E,
    CLASS_PEER_BY_LOCATION = 0x0D30A030,
    CLASS_INSTANCE_BY_INTERFACE = 0x0D30A6BA,
};
constexpr uint32_t kInstanceType = 26;
constexpr uint32_t kSocketServiceType = 101;
} // namespace

Bytes BeWords(std::initializer_list<uint32_t> words)
{
    Bytes record;
    for (const uint32_t word : words)
        AppendBe32(record, word);
    return record;
}

ConfigDb::ConfigDb(Router &router) : id(router.Number())
{
    Registry::Put(IdKind::Database, id, this);
}

ConfigDb::~ConfigDb()
{
    while (!selections.empty())
        End(selections.begin()->first);
    if (Registry::Find<ConfigDb>(IdKind::Database, id) == this)
        Registry::Remove(IdKind::Database, id);
}

void ConfigDb::Put(uint32_t classId, Bytes record)
{
    const uint32_t table = CMF_TableOfClass(classId);
    Bytes key = KeyOf(table, record);
    tables[table].insert_or_assign(std::move(key), std::move(record));
}

void ConfigDb::Erase(uint32_t classId, const Bytes &record)
{
    const uint32_t table = CMF_TableOfClass(classId);
    tables[table].erase(KeyOf(table, record));
}

std::vector<Bytes> ConfigDb::Records(uint32_t classId) const
{
    std::vector<Bytes> records;
    const auto table = tables.find(CMF_TableOfClass(classId));
    if (table != tables.end())
        for (const auto &[key, record] : table->second)
            records.push_back(record);
    return records;
}

uint32_t ConfigDb::Begin(uint32_t table, const CMF_DB_COND_S *cond)
{
    if (selectsToFailure != 0 && --selectsToFailure == 0)
        return 0;
    Selection selection{.table = table};
    for (size_t i = 0; cond && i < cond->count; i++) {
        if (i == std::size(cond->item) || cond->item[i].oper != 0)
            return 0;
        selection.conditions.emplace_back(cond->item[i].field, LoadBe32(cond->item[i].value));
    }
    const uint32_t number = Registry::NewNumber(IdKind::Selection);
    Registry::Put(IdKind::Selection, number, this);
    selections.emplace(number, std::move(selection));
    return number;
}

const Bytes *ConfigDb::Next(uint32_t number)
{
    const auto found = selections.find(number);
    const auto table = found == selections.end() ? tables.end() : tables.find(found->second.table);
    if (table == tables.end())
        return nullptr;

    Selection &selection = found->second;
    const auto &rows = table->second;
    for (auto row = selection.isStarted ? rows.upper_bound(selection.lastKey) : rows.begin(); row != rows.end();
         ++row) {
        const Bytes &record = row->second;
        selection.isStarted = true;
        selection.lastKey = row->first;
        const bool isWanted =
            std::all_of(selection.conditions.begin(), selection.conditions.end(), [&](const auto &cond) {
                const size_t from = size_t{cond.first} * 4;
                return from + 4 <= record.size() && LoadBe32(&record[from]) == cond.second;
            });
        if (isWanted)
            return &record;
    }
    return nullptr;
}

bool ConfigDb::End(uint32_t number)
{
    Registry::Remove(IdKind::Selection, number);
    return selections.erase(number) != 0;
}

std::string ConfigDb::Leaks() const
{
    return selections.empty() ? "" : std::to_string(selections.size()) + " database selections are still open\n";
}

uint32_t CMF_DBBeginSelect(uint32_t db, uint32_t table, const CMF_DB_COND_S *cond, const CMF_DB_FIELDS_S *fields,
                           uint32_t *select)
{
    auto *database = Registry::Find<ConfigDb>(IdKind::Database, db);
    if (!database || !fields || !select)
        return WrongUse();
    const uint32_t number = database->Begin(table, cond);
    if (number == 0)
        return WrongUse();
    *select = number;
    return 0;
}

uint32_t CMF_DBFetchSelectRec(uint32_t select, CMF_DB_FETCH_S *fetch)
{
    auto *database = Registry::Find<ConfigDb>(IdKind::Selection, select);
    if (!database || !fetch || !fetch->data)
        return WrongUse();
    const Bytes *record = database->Next(select);
    fetch->recNum = 0;
    if (!record)
        return CMF_DB_END;
    if (record->size() > std::min<size_t>(fetch->recLen, fetch->bufSize))
        return WrongUse();
    std::memset(fetch->data, 0, std::min<size_t>(fetch->recLen, fetch->bufSize));
    std::copy(record->begin(), record->end(), static_cast<uint8_t *>(fetch->data));
    fetch->recNum = 1;
    return 0;
}

uint32_t CMF_DBEndSelect(uint32_t select)
{
    auto *database = Registry::Find<ConfigDb>(IdKind::Selection, select);
    return database && database->End(select) ? 0 : WrongUse();
}

void Deployment::AddPeer(uint32_t type, uint32_t pid)
{
    const uint32_t lr = router.Number();
    peers[type] = pid;
    switch (type) {
    case 116: // fault detection
    case 122: // interface manager
        db.Put(CLASS_PEER_BY_ROUTER, BeWords({type, pid, 0, lr, 0, 0, 0, 0, 0}));
        return;
    case kSocketServiceType:
        db.Put(CLASS_PEER_BY_LOCATION, BeWords({type, pid, 0, lr, 0, 0, 0, 0, 0}));
        return;
    default:
        db.Put(CLASS_PEER, BeWords({type, 0, lr, 0, pid, 0, 0}));
    }
}

void Deployment::AddInstance(uint32_t pid)
{
    db.Put(CLASS_PEER, BeWords({kInstanceType, 0, router.Number(), 0, pid, 0, 0}));
    if (instances.empty())
        AddInterface(0, pid); // tells every instance of which kind it is
    instances.push_back(pid);
}

void Deployment::AddInterface(uint32_t ifIndex, uint32_t pid)
{
    db.Put(CLASS_INSTANCE_BY_INTERFACE, BeWords({kInstanceType, pid, 0, router.Number(), 0, ifIndex, 0, 0, 0}));
}

uint32_t Deployment::PidOf(uint32_t type) const
{
    const auto peer = peers.find(type);
    return peer == peers.end() ? 0 : peer->second;
}

uint32_t Deployment::CidIn(uint32_t location, uint32_t pid) const
{
    const auto told = cids.find({location, pid});
    if (told != cids.end())
        return told->second;
    for (const auto &component : router.Components())
        if (component->Pid() == pid && component->Location() == location)
            return component->Cid();
    return 0;
}

uint32_t Deployment::LocationType(uint32_t location) const
{
    const auto type = locationTypes.find(location);
    return type == locationTypes.end() ? 0 : type->second;
}
