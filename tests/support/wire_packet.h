// RSVP packets of a lab, caught on their link and taken apart by hand, so that a scenario can look at an object, change
// it and send the packet again as if the neighbour had.
//
//     LinkTap tap(lab, "B", "C");
//     tap.Send("C", tap.Last("C", RSVP_MSG_RESV).Set("00081001 00000063")); // label 99
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "lab/lab.h"

class WirePacket
{
  public:
    explicit WirePacket(ByteView ipPacket);

    std::string Object(uint8_t classNum) const; // the first of the class in words, with its header; empty: none
    std::string Objects() const;                // a line for each
    const Bytes *Find(uint8_t classNum) const;  // the first of the class; null: none
    uint8_t Type() const { return head[1]; }
    uint8_t Flags() const { return head[0] & 0x0F; } // 1: capable of refresh reduction
    uint32_t Source() const;
    uint32_t Destination() const;
    uint8_t IpTtl() const { return ipHead[8]; }
    uint8_t SendTtl() const { return head[4]; }

    // Objects are written in hexadecimal, with their header.
    WirePacket &Set(const std::string &object); // in place of the first of its class, else at the end
    WirePacket &Put(const Bytes &object);       // the same
    WirePacket &Insert(const std::string &objects, uint8_t beforeClass);
    WirePacket &Append(const std::string &objects);
    WirePacket &Remove(uint8_t classNum);
    WirePacket &Type(uint8_t msgType);
    WirePacket &Flags(uint8_t flags);
    WirePacket &Between(std::string_view source, std::string_view destination);
    WirePacket &Ttls(uint8_t ipTtl, uint8_t sendTtl);
    WirePacket &Alert(bool isOn); // the Router Alert option, in place of all others
    std::vector<Bytes> &All() { return objects; }
    const std::vector<Bytes> &All() const { return objects; }
    Bytes Build() const; // with lengths and checksums

  private:
    size_t IndexOf(uint8_t classNum) const;

    Bytes ipHead;
    Bytes head;
    std::vector<Bytes> objects;
};

class LinkTap
{
  public:
    LinkTap(Lab &tapped, std::string oneEnd, std::string otherEnd);
    ~LinkTap();
    LinkTap(const LinkTap &) = delete;

    WirePacket Last(const std::string &from, uint8_t msgType) const; // fails the test when there was none
    void Drop(uint8_t msgType) { dropped.insert(msgType); }          // from now on, unless it comes from Send
    void Send(const std::string &from, const WirePacket &packet);    // and gives the routers 100 ms

  private:
    Lab &lab;
    std::string ends[2];
    std::map<std::pair<std::string, uint8_t>, Bytes> last;
    std::set<uint8_t> dropped;
    bool isSending = false;
};
