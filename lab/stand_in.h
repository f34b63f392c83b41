// What all peer components of the signalling instances have in common, as they look from outside: the wire. A stand-in
// splits and notes what an instance sends, checks its numbering, and sends answers and requests of its own. Each peer
// derives from it and behaves well; a scenario scripts only its faults.
//
// With each instance of the router it has a conversation of its own: registration, numbers, open questions. What it
// does because of a message, at once or later, it does with the sender; at other times with the first instance, unless
// the caller says With.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "lab/tlv.h"
#include "platform/sim/world.h"

struct StandInRequest {
    enum Rule : uint8_t {
        Plain,
        Registers, // accepted with the bare head; all numbering begins anew
        Ordered,   // never answered: these are numbered without a gap
    };
    uint8_t type;     // of the message
    uint16_t tlv;     // each TLV of this type is a request; 0: the message is one
    const char *name; // in the ladder; null: left out
    Rule rule;
};
struct StandInKind {
    const char *name;
    uint32_t componentType; // in the deployment; 0: it has no record there
    uint16_t channel;       // interface << 8 | sub-interface
    size_t headSize;        // of its messages: u16 length, u8 flags, u8 type, u32 number, and more; TLVs follow
    std::span<const StandInRequest> requests;
};

// Where a stand-in lives, and whom it tells what happens.
struct StandInHome {
    SimRouter &router;
    Topology &network;
    std::vector<uint32_t> instances;                   // their PIDs
    std::function<void(const std::string &rung)> note; // null: nothing is recorded but counts
    std::function<void(const std::string &fault)> report;
};

class StandIn
{
  public:
    StandIn(const StandInHome &place, const StandInKind &peer);
    virtual ~StandIn() = default;
    StandIn(const StandIn &) = delete;
    StandIn &operator=(const StandIn &) = delete;

    // In place of its own behaviour, this type of request gets the messages that 'answer' returns. Null ends that.
    using Answer = std::function<std::vector<Bytes>(const Bytes &request)>;
    void OnRequest(uint8_t type, Answer answer);
    void Ignore(uint8_t type);
    void OnAnswer(std::function<void(const Bytes &answer)> told) { onAnswer = std::move(told); } // of the instance

    // Just before a message leaves; each that was given, in turn.
    void OnSend(std::function<void(Bytes &message)> change) { onSend.push_back(std::move(change)); }

    void Delay(Loop::Time each) { delay = each; } // before it looks at a message
    void Rate(uint32_t perSecond);                // of messages; 0: no limit

    // Through the supervisor. While it is away it hears nothing, and its own unanswered requests are lost.
    void GoAway();
    void ComeBack();
    void Restart(Loop::Time away = std::chrono::seconds(1));

    Bytes Message(uint8_t type, uint32_t number, ByteView tlvs = {}) const; // a request of the peer's own
    Bytes Accept(const Bytes &request, ByteView tlvs = {}) const;           // the answer to one of the instance's
    void Send(const Bytes &message);                                        // queued while the instance is congested
    // Sends a numbered request, and repeats it every five seconds until it is acknowledged.
    void Ask(uint8_t type, ByteView tlvs = {}, std::function<void(const Bytes &answer)> then = {});

    uint32_t Partner() const { return partner; } // the instance that it talks with
    void With(uint32_t instance, const std::function<void()> &act);
    void WithEach(const std::function<void()> &act); // that is registered

    uint32_t Pid() const { return component.Pid(); }
    Component &GetComponent() const { return component; }
    bool IsRegistered() const; // the instance with it
    bool IsScripted() const { return !answers.empty(); }
    const std::vector<Bytes> &Requests() const { return requests; } // all messages that came, answers left out
    size_t Count(uint8_t type) const;                               // of requests in them

  protected:
    virtual void Serve(const Bytes &) {} // a request that no script takes
    virtual void Registered() {}         // after the answer to a registration has left
    virtual void Gone() {}
    virtual void Back() {}

    static uint8_t TypeOf(const Bytes &message) { return message[3]; }
    static uint32_t NumberOf(const Bytes &message);
    std::vector<Tlv> TlvsOf(const Bytes &message) const { return Tlvs(message, kind.headSize); }
    Loop &GetLoop() const { return home.router.host.GetLoop(); }
    void After(Loop::Time time, std::function<void()> run); // unless it goes away or is registered with meanwhile

    const StandInHome home;

  private:
    struct Question {
        Bytes message;
        std::function<void(const Bytes &answer)> then;
    };

    struct Conversation {
        std::map<uint32_t, Question> questions; // by number
        std::deque<Bytes> unsent;
        uint32_t lastAsked = 0;
        uint32_t lastOrdered = 0;
        uint32_t life = 0; // what waits belongs to one of them
        bool isRegistered = false;
    };

    void Receive(const uint8_t *payload);
    void Look(Bytes message);
    Conversation &Talk() { return conversations[partner]; }
    void Take(const Bytes &message);
    void TakeAnswer(const Bytes &answer);
    void Note(const Bytes &message, bool isOwn);
    void CheckOrder(const Bytes &message);
    void Repeat(uint32_t number);
    void Flush();
    void Reset();

    const StandInKind &kind;
    Component &component;
    std::map<uint8_t, Answer> answers;
    std::function<void(const Bytes &answer)> onAnswer;
    std::vector<std::function<void(Bytes &message)>> onSend;
    std::vector<Bytes> requests;
    std::map<uint8_t, size_t> counts;
    std::map<uint32_t, Conversation> conversations; // by instance
    uint32_t partner;
    Loop::Time delay{};
    Loop::Time gap{}; // between two messages that it looks at
    Loop::Time busyUntil{};
    bool isAway = false;
};
