// The configuration framework from the operator's side: the database of a router, where its components are, and the
// client that changes, acts and shows.
#pragma once
#include <cstdint>
#include <deque>
#include <initializer_list>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "platform/config.h"
#include "platform/sim/loop.h"

class Router;

using Bytes = std::vector<uint8_t>;
Bytes BeWords(std::initializer_list<uint32_t> words); // a record of big-endian words

// One database per router, which all copies of its components read. A record with the key of another replaces it.
class ConfigDb
{
  public:
    explicit ConfigDb(Router &router);
    ~ConfigDb();
    ConfigDb(const ConfigDb &) = delete;
    ConfigDb &operator=(const ConfigDb &) = delete;

    uint32_t Id() const { return id; }
    void Put(uint32_t classId, Bytes record);
    void Erase(uint32_t classId, const Bytes &record);  // by its key
    std::vector<Bytes> Records(uint32_t classId) const; // in key order

    // Selections are live: a record is read as it is when it is fetched.
    uint32_t Begin(uint32_t table, const CMF_DB_COND_S *cond); // 0: refused
    const Bytes *Next(uint32_t number);                        // null at the end
    bool End(uint32_t number);

    void FailSelect(uint32_t skipped) { selectsToFailure = skipped + 1; } // one, after so many that succeed
    std::string Leaks() const;                                            // selections that are still open, or empty

  private:
    struct Selection {
        uint32_t table;
        std::vector<std::pair<uint32_t, uint32_t>> conditions; // word and its value
        bool isStarted;
        Bytes lastKey;
    };

    uint32_t id;
    std::map<uint32_t, std::map<Bytes, Bytes>> tables;
    std::map<uint32_t, Selection> selections;
    uint32_t selectsToFailure = 0;
};

struct ConfigCondition {
    uint8_t field;
    Bytes value; // a number of 1, 2 or 4 bytes, or a text

    ConfigCondition(uint8_t fieldId, uint32_t word) : field(fieldId), value(BeWords({word})) {}
    ConfigCondition(uint8_t fieldId, Bytes bytes) : field(fieldId), value(std::move(bytes)) {}
};
struct ConfigAtom {
    uint16_t op;
    uint32_t classId;
    Bytes record = {};
    std::vector<ConfigCondition> conditions = {};
    uint32_t queryNumber = 0;
};
struct ConfigRequest {
    uint8_t type;
    std::vector<ConfigAtom> atoms;
    Bytes option = {};
    uint16_t transType = 0;
};
// The flat form of a request; empty when it would be longer than 65535 bytes.
Bytes EncodeRequest(const ConfigRequest &request, uint32_t requestId);

// The first atom of a request, whose cursor stays where it is; null when there is none or it is damaged.
const void *PeekFirstAtom(const void *req);

struct ConfigRecord {
    uint32_t classId;
    Bytes bytes;
    bool operator==(const ConfigRecord &) const = default;
};
struct ConfigResult { // of one atom of a change or an action
    uint16_t op;
    uint32_t result;
    uint16_t seq;
    bool operator==(const ConfigResult &) const = default;
};
struct ConfigResponse {
    uint32_t requestId = 0;
    uint32_t cid = 0; // the copy that answered
    std::vector<ConfigRecord> records;
    std::vector<ConfigResult> results;
    uint32_t parts = 0; // answers that were opened
    uint32_t code = 0;  // of the last one opened
    bool isMore = false;
    Bytes option;
};

// A response in the hands of the component.
struct CMF_RSP {
    ConfigResponse content;
    std::shared_ptr<uint32_t> live; // counts the responses that are out
    size_t room;                    // for the bytes of records
    struct {
        uint32_t room; // lines that still fit
        bool isClosed;
    } lines; // of the inspect service
};

// Where the components of a router are. These rows are written before start of work; a change at run time is an
// ordinary change of the configuration.
class Deployment
{
  public:
    explicit Deployment(Router &home, ConfigDb &database) : router(home), db(database) {}

    // Types: 23 tunnel manager, 24 label switching controller, 30 path computation, 101 socket service, 113 route
    // manager, 116 fault detection, 122 interface manager, 2047 remote peer exchange.
    void AddPeer(uint32_t type, uint32_t pid);
    void AddInstance(uint32_t pid);                    // signalling; the first one is the main one
    void AddInterface(uint32_t ifIndex, uint32_t pid); // the instance that manages it

    // A component with copies of its own on a board is found there by itself; for a service tell its identifier.
    void SetCid(uint32_t location, uint32_t pid, uint32_t cid) { cids[{location, pid}] = cid; }
    void SetLocationType(uint32_t location, uint32_t type) { locationTypes[location] = type; }

    const std::vector<uint32_t> &Instances() const { return instances; }
    uint32_t PidOf(uint32_t type) const; // 0: there is none
    uint32_t CidIn(uint32_t location, uint32_t pid) const;
    uint32_t LocationType(uint32_t location) const;

  private:
    Router &router;
    ConfigDb &db;
    std::map<uint32_t, uint32_t> peers;
    std::vector<uint32_t> instances;
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> cids;
    std::map<uint32_t, uint32_t> locationTypes;
};

// One per router: its database, its deployment, and the requests that wait for an answer.
class ConfigFramework
{
  public:
    explicit ConfigFramework(Router &home);
    ~ConfigFramework();
    ConfigFramework(const ConfigFramework &) = delete;
    ConfigFramework &operator=(const ConfigFramework &) = delete;

    Router &Home() const { return router; }
    ConfigDb &Db() { return db; }
    Deployment &Places() { return deployment; }

    uint32_t Send(uint32_t cid, const ConfigRequest &request); // number of the request, 0 when it could not be sent
    // Takes the first response to the request, or false while there is none.
    bool Take(uint32_t requestId, ConfigResponse *response);
    void Forget(uint32_t requestId);      // nobody waits for it any longer
    bool Accept(ConfigResponse response); // false when nobody waits for it

    std::vector<uint32_t> WorkingCopies() const; // all copies of all instances that have been told to work
    uint32_t MasterOf(uint32_t pid) const;       // of that instance; 0: none
    uint32_t MainCopy() const;                   // the master of the first instance; 0: none
    std::string Leaks() const;                   // responses that were neither sent nor freed, or empty

    void LimitResponses(size_t bytes) { responseRoom = bytes; } // of records in each one; it refuses what goes beyond

  private:
    friend uint32_t CMF_CreateMsg(const void *req, uint32_t kind, CMF_RSP **rsp);

    Router &router;
    ConfigDb db;
    Deployment deployment;
    size_t responseRoom = SIZE_MAX;
    uint32_t ownCid;
    std::map<uint32_t, std::deque<ConfigResponse>> waiting;
    std::shared_ptr<uint32_t> live = std::make_shared<uint32_t>(0);
};

struct ConfigQuery {
    uint32_t classId;
    std::vector<ConfigCondition> conditions = {};
    uint32_t batch = 20; // records at most
    uint16_t op = CMF_OP_DISPLAY;
};
enum class ShowEnd {
    Complete,
    NoAnswer,
    TooManyBatches,
    Stuck, // more was promised, from the same position on: a fault of the display
};
struct ShowResult {
    ShowEnd end;
    std::vector<ConfigRecord> records;
    uint32_t batches;
};
struct ActionResult {
    bool isAnswered;
    std::vector<ConfigResult> results;
};

// What a test, a scenario or a command line uses. Act, Next and Show run the loop until the answer is there. A query
// that is lost with an old master goes to the new one.
class ConfigClient
{
  public:
    // 'copy' takes actions and queries; 0: the master of the first instance.
    explicit ConfigClient(ConfigFramework &home, uint32_t copy = 0) : framework(home), target(copy) {}
    ~ConfigClient();
    ConfigClient(const ConfigClient &) = delete;
    ConfigClient &operator=(const ConfigClient &) = delete;

    // The database first, then a message to every working copy of every instance. Each answers by itself, or not at
    // all.
    void Set(uint32_t classId, const Bytes &record);
    void Remove(uint32_t classId, const Bytes &record);
    void RemoveAll(uint32_t classId);
    std::vector<ConfigResponse> TakeAnswers(); // that came since the last call

    ActionResult Act(uint32_t classId, const Bytes &record, uint16_t op = CMF_OP_SET);
    // One batch. 'position' is the option that the one before has brought; empty for the first. False: no answer.
    bool Next(const ConfigQuery &query, const Bytes &position, ConfigResponse *response);
    ShowResult Show(const ConfigQuery &query);
    ShowResult Show(uint32_t classId, std::vector<ConfigCondition> conditions = {}, uint32_t batch = 20)
    {
        return Show({classId, std::move(conditions), batch});
    }
    ShowResult ShowAll(const ConfigQuery &query); // of every instance, one after the other

  private:
    void SendToAll(uint16_t op, uint32_t classId, const Bytes &record);
    bool Ask(const ConfigRequest &request, ConfigResponse *response);
    uint32_t Target() const;

    ConfigFramework &framework;
    uint32_t target;
    uint32_t instance = 0; // whose master is asked; 0: of the first one
    std::set<uint32_t> sent;
};
