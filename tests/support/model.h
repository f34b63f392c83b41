// Small LSPs in the data model, made as path processing and the neighbour side make them. Every test ends with a check
// of the whole model and takes everything down again.
#pragma once
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_session.h"
#include "tests/support/check_model.h"
#include "tests/support/local_data.h"

inline constexpr uint32_t kIngress = 0x0A000001;
inline constexpr uint32_t kEgress = 0x0A000009;
inline constexpr uint32_t kOwnAddr = 0x0A010102; // towards kPrevHop and kNextHop
inline constexpr uint32_t kPrevHop = 0x0A010101;
inline constexpr uint32_t kNextHop = 0x0A010103;

struct TestLsp {
    uint16_t tunnel = 1;
    uint16_t lspId = 1;
    uint8_t cType = RSVP_SESSION_P2P;
    uint8_t flags = 0;
    uint32_t leaf = kEgress;
    uint16_t subGroup = 0;
    uint32_t role = RSVP_LSR_TRANSIT;
    uint32_t ingress = kIngress;
};

class ModelTest : public LocalDataTest
{
  protected:
    ModelTest(); // with the interfaces 1 and 2 and the default entry
    ~ModelTest() override;

    static RSVP_SESSION_KEY_S SessionKey(const TestLsp &lsp);
    static RSVP_S2L_LEAF_KEY_S LeafKey(const TestLsp &lsp);

    RSVP_PSB_S *AddPsb(const TestLsp &want); // with its session and node, which may be there already
    void Connect(RSVP_PSB_S *psb, uint32_t inIfIndex = 1, uint32_t outIfIndex = 2); // branches, label and bandwidth
    RSVP_PSB_S *FindPsb(const TestLsp &lsp);
    RSVP_NBR_S *Nbr(uint32_t nbrAddr, uint32_t ifIndex = 2); // made when it is not there
    // Links the block to its hops, kPrevHop and kNextHop unless others are given; gives the downstream node.
    RSVP_PSB_NBR_NODE_S *LinkHops(RSVP_PSB_S *psb, uint32_t prevHop = kPrevHop, uint32_t nextHop = kNextHop);

    // The caches of an LSP towards kPrevHop or kNextHop, with 'length' bytes behind the common header.
    static RSVP_CACHE_S CacheTemplate(const TestLsp &lsp, uint32_t type, uint16_t length = 100);
    RSVP_CACHE_S *AddCache(const TestLsp &lsp, uint32_t type);
    RSVP_CACHE_LEAF_S *AddLeaf(RSVP_CACHE_S *cache, uint32_t leafDest); // listed by a resv-receive cache

    void TakeDown(); // every block and every cache
};
