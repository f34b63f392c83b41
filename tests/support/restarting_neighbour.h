// A neighbour whose control plane restarts (RFC 3473 9, RFC 5063), which the product itself never does. It takes the
// place of one lab router on its link to the helper, and speaks the Hellos there from the start. Until Crash() the real
// router signals; from then on it is cut off and only keeps the forwarding state, while the script repeats the Paths
// and Resvs that it had sent, for the LSPs that it is told to recover.
//
//     RestartingNeighbour n(lab, "C", "B");
//     n.Restart({.instance = 2, .recoveryMs = 90000});
//     n.Recover(1);
#pragma once
#include <map>
#include <set>

#include "lab/configure.h"
#include "lab/packet_text.h"
#include "tests/support/hand_message.h"

class RestartingNeighbour
{
  public:
    enum Type : uint8_t { kPath = 1, kResv = 2, kHello = 20, kRecoveryPath = 30 };
    struct Life { // what its Hellos say
        uint32_t instance = 1;
        uint32_t recoveryMs = 0;
        bool wantsRecoveryPath = false;
        uint32_t restartMs = 60000;
    };

    RestartingNeighbour(Lab &where, std::string ownName, std::string helperName)
        : lab(where), name(std::move(ownName)), helper(std::move(helperName))
    {
        Configure(lab[name], GlobalConfig{.keepMultiplier = 200}); // its forwarding state outlasts the scenario
        lab.Between(name, helper).OnPacket([this](const PacketEvent &event) { return Decide(event); });
    }
    ~RestartingNeighbour() { lab.Between(name, helper).OnPacket(nullptr); }

    void Crash()
    {
        isCutOff = isSilent = true;
        recovered.clear();
    }
    // With another instance number it has restarted, and knows no LSP until it is told of it.
    void Return(const Life &next)
    {
        const bool hasRestarted = next.instance != life.instance;
        life = next;
        isSilent = false;
        isCutOff = isCutOff && (hasRestarted || !recovered.empty());
        if (hasRestarted) {
            recovered.clear();
            heard.clear();
        }
        for (const auto &[address, hello] : sessions)
            SendHello(hello, kRequest, hasRestarted ? 0 : InstanceOf(hello));
    }
    // Runs the clock until their Hellos have met again.
    void Restart(const Life &next)
    {
        Crash();
        lab.RunFor(std::chrono::seconds(20));
        Return(next);
        lab.RunFor(std::chrono::seconds(1));
    }
    // Sends its Path or Resv of the tunnel, and refreshes it from now on.
    void Recover(uint16_t tunnel)
    {
        if (recovered.insert(tunnel).second)
            Refresh(tunnel, life.instance);
    }

    std::function<bool(uint16_t tunnel)> recovers = [](uint16_t) { return true; }; // when it is told of the LSP
    std::map<uint16_t, Bytes> sent;               // the last Path or Resv of the real router, by tunnel
    std::map<uint16_t, std::vector<Bytes>> heard; // from the helper, since the crash or the last restart
    Bytes lastHello;                              // from the helper

  private:
    enum : uint8_t { kRequest = 1, kAck = 2 };
    static constexpr size_t kSessionText = 26; // of three words
    enum : uint8_t { kSession = 1, kHelloObject = 22, kRecoveryLabel = 34, kRestartCap = 131, kCapability = 132 };

    enum : size_t { kTtl = 8, kSource = 12, kDestination = 16, kCType = 31, kSrcInstance = 32 }; // offsets in a Hello

    static uint32_t InstanceOf(const Bytes &hello) { return LoadBe32(&hello[kSrcInstance]); }
    static uint16_t TunnelOf(const Bytes &packet)
    {
        return static_cast<uint16_t>(std::stoul("0" + ObjectHex(packet, kSession).substr(9, 8), nullptr, 16));
    }

    PacketFate Decide(const PacketEvent &event)
    {
        if (isInjecting)
            return kPass;
        const Bytes packet(event.bytes.begin(), event.bytes.end());
        const uint8_t type = MessageType(packet);
        if (event.from.node->name == name) {
            if (!isCutOff && (type == kPath || type == kResv))
                sent[TunnelOf(packet)] = packet;
        } else if (type == kHello) {
            TakeHello(packet);
        } else if (isCutOff && ObjectHex(packet, kSession).size() == kSessionText) { // no Ack
            TakeSignal(packet, TunnelOf(packet));
        }
        return isCutOff || type == kHello ? kDrop : kPass;
    }

    void TakeHello(const Bytes &packet)
    {
        sessions[LoadBe32(&packet[kSource])] = lastHello = packet;
        if (!isSilent && packet[kCType] == kRequest)
            Soon([this, packet] { SendHello(packet, kAck, InstanceOf(packet)); });
    }

    void TakeSignal(const Bytes &packet, uint16_t tunnel)
    {
        heard[tunnel].push_back(packet);
        if (!isSilent && !ObjectHex(packet, kRecoveryLabel).empty() && recovers(tunnel))
            Soon([this, tunnel] { Recover(tunnel); });
    }

    void SendHello(const Bytes &theirs, uint8_t cType, uint32_t dstInstance)
    {
        HandMessage hello{kHello, LoadBe32(&theirs[kDestination]), LoadBe32(&theirs[kSource]), theirs[kTtl]};
        hello.With(kHelloObject, cType, Fields().U32(life.instance).U32(dstInstance));
        hello.With(kRestartCap, 1, Fields().U32(life.restartMs).U32(life.recoveryMs));
        if (life.wantsRecoveryPath)
            hello.With(kCapability, 1, Fields().U32(2));
        Send(hello.Packet());
    }

    void Refresh(uint16_t tunnel, uint32_t instance)
    {
        if (instance != life.instance || !recovered.contains(tunnel))
            return;
        Send(sent.at(tunnel));
        Soon([=, this] { Refresh(tunnel, instance); }, std::chrono::seconds(30));
    }

    void Send(Bytes packet)
    {
        isInjecting = true;
        lab.Inject(name, helper, std::move(packet));
        isInjecting = false;
    }

    void Soon(std::function<void()> step, Loop::Time delay = std::chrono::milliseconds(2))
    {
        lab.world.loop.After(delay, [step, token = std::weak_ptr(isAlive)] {
            if (!token.expired())
                step();
        });
    }

    Lab &lab;
    const std::string name;
    const std::string helper;
    Life life;
    std::set<uint16_t> recovered;
    std::map<uint32_t, Bytes> sessions; // the helper's last Hello from its link address, and from its LSR-ID
    bool isCutOff = false;
    bool isSilent = false;
    bool isInjecting = false;
    std::shared_ptr<bool> isAlive = std::make_shared<bool>(); // steps that are due after its end are dropped
};
