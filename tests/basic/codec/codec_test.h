// What the codec's tests share: a packet buffer with a mark behind its end, and packets as text, one object a line.
#pragma once
#include <string>
#include <vector>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "include/rsvp_type_route.h"
#include "tests/basic/codec/outcome.h"
#include "tests/support/local_data.h"
#include "tests/support/packet_lines.h"

class CodecTest : public LocalDataTest
{
  protected:
    CodecTest()
    {
        buffer.assign(0x10000 + kMarks, 0xAA);
        local->frame.packetBuffer = buffer.data();
        local->LsrId = 0x0A000001;
        length = 0;
    }
    ~CodecTest() override { EXPECT_EQ(std::vector<uint8_t>(buffer.end() - kMarks, buffer.end()), marks); }

    // Encodes and returns the packet as text, or the outcome when it fails.
    std::string Encode(RSVP_COMM_MSG_S *msg)
    {
        length = 0;
        uint32_t result = RSVP_EncodePacket(msg, &length, local);
        return result == 0 ? LinesOf(buffer.data(), length) : Outcome(result);
    }

    static std::string Words(const uint8_t *bytes, size_t size) { return WordsOf(bytes, size); }

    template <class T> T *New() { return RSVP_New<T>(RSVP_MEM_SIGNAL, local); }

    RSVP_ERO_INFO_S *NewEro(std::initializer_list<RSVP_ERO_ENTRY_S> hops)
    {
        auto *ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, static_cast<uint32_t>(hops.size()), local);
        std::copy(hops.begin(), hops.end(), ero->entries);
        return ero;
    }
    RSVP_RRO_INFO_S *NewRro(std::initializer_list<RSVP_RRO_ENTRY_S> hops)
    {
        auto *rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, static_cast<uint32_t>(hops.size()), local);
        std::copy(hops.begin(), hops.end(), rro->entries);
        return rro;
    }
    static RSVP_ERO_ENTRY_S EroHop(uint32_t address, uint8_t type = 1)
    {
        return {.type = type, .address = address, .prefixLength = 32};
    }
    static RSVP_RRO_ENTRY_S RroHop(uint32_t address, uint8_t flags = 0)
    {
        return {.type = 1, .flags = flags, .address = address, .prefixLength = 32};
    }

    RSVP_S2L_DESC_NODE_S *AddLeaf(RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &list, uint32_t destination, RSVP_ERO_INFO_S *ero)
    {
        auto *leaf = New<RSVP_S2L_DESC_NODE_S>();
        leaf->destination = destination;
        leaf->ero = ero;
        RSVP_ListPushBack(list, leaf);
        return leaf;
    }
    RSVP_S2L_FLOW_NODE_S *AddLeaf(RSVP_LIST_S<RSVP_S2L_FLOW_NODE_S> &list, uint32_t destination, RSVP_RRO_INFO_S *rro)
    {
        auto *leaf = New<RSVP_S2L_FLOW_NODE_S>();
        leaf->destination = destination;
        leaf->rro = rro;
        RSVP_ListPushBack(list, leaf);
        return leaf;
    }
    void AddUnknown(RSVP_COMM_MSG_S *msg, uint8_t classNum, uint16_t objectLength)
    {
        auto *object = New<RSVP_UNKNOWN_OBJ_S>();
        object->length = objectLength;
        object->classNum = classNum;
        object->cType = 3;
        size_t bodyLength = objectLength > 4 ? objectLength - 4u : 1;
        object->body = RSVP_NewArray<uint8_t>(RSVP_MEM_SIGNAL, bodyLength, local);
        std::fill(object->body, object->body + bodyLength, uint8_t{0xDE});
        RSVP_SListPushBack(msg->unknownList, object);
        RSVP_MarkPresent(msg, RSVP_HAS_UNKNOWN);
    }

    static constexpr size_t kMarks = 64;
    const std::vector<uint8_t> marks = std::vector<uint8_t>(kMarks, 0xAA);
    std::vector<uint8_t> buffer;
    uint16_t length;
};
