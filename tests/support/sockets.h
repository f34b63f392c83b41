// An instance that works with the socket service of its router: A, with interface 2 towards B and the addresses
// kOwnAddr and kSecondAddr there. Ends with a check that nothing is left and nothing was asserted.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "platform/sim/world.h"

class SocketTest : public testing::Test
{
  protected:
    static constexpr uint32_t kLsrId = 0x01010101;
    static constexpr uint32_t kOwnAddr = 0x0A000001;
    static constexpr uint32_t kSecondAddr = 0x0A000101;
    static constexpr uint32_t kIfIndex = 2;

    explicit SocketTest(uint32_t role = RSVP_ROLE_MASTER);
    ~SocketTest() override;

    RSVP_ADDR_S *AddAddr(uint32_t address, RSVP_IFENTRY_S *owner); // a local one; null: of no interface
    RSVP_SOCKET_CB_S *SocketOf(uint32_t address) const;
    void Register(); // the socket service is there: the instance opens its sockets
    void RunFor(Loop::Time duration);

    // A message of the socket service, as bytes on the way to the receive entry.
    struct Answer {
        uint8_t type;
        uint32_t socketId = RSVP_NO_SOCKET;
        uint32_t handle = 0;
        uint32_t returnCode = 0;
        uint32_t sequence = 0;
        uint32_t ifIndex = 0;
    };
    void Receive(const Answer &answer);
    std::string Log(const char *part) const; // debug lines that contain it, one per line

    World world;
    SimRouter &a = world.Router("A", "1.1.1.1");
    SimRouter &b = world.Router("B", "2.2.2.2");
    Link &ab = world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30");
    Component &rsvp;
    std::optional<Component::Scope> scope;
    RSVP_LOCAL_DATA_S *local;
    RSVP_IFENTRY_S *ifEntry = nullptr;
    RSVP_SOCKET_CB_S *global;
    RSVP_SOCKET_CB_S *socket; // of kOwnAddr
};
