// The order of keys, and the ways from one key to another.
#include <cstring>
#include <gtest/gtest.h>

#include "basic/model/rsvp_bas_data_key.h"
#include "tests/support/model.h"

namespace
{
// Every compare of one key kind, as one row per field in the order in which the fields decide.
template <class Key> struct FieldRow {
    const char *field;
    void (*raise)(Key &key);
};
template <class Key, size_t Rows>
void ExpectOrder(int32_t (*compare)(const Key *, const Key *), const FieldRow<Key> (&rows)[Rows])
{
    for (size_t i = 0; i < Rows; i++) {
        SCOPED_TRACE(rows[i].field);
        Key low{};
        Key high{};
        rows[i].raise(high);
        EXPECT_EQ(compare(&low, &low), 0);
        for (size_t later = i + 1; later < Rows; later++)
            rows[later].raise(low); // decided already
        EXPECT_EQ(compare(&low, &high), -1);
        EXPECT_EQ(compare(&high, &low), 1);
    }
}
constexpr uint32_t kHigh = 0xFFFFFFFF; // a signed compare would take it for the lower one

using DataKey = ModelTest;
} // namespace

TEST(DataKeyOrder, ComparesUnsignedFieldsInTheirOrder)
{
    using S = RSVP_SESSION_KEY_S;
    ExpectOrder<S>(RSVP_Compare_Sessions, {{"C-Type", [](S &k) { k.cType = 13; }},
                                           {"tunnel", [](S &k) { k.tunnelId = 0xFFFF; }},
                                           {"extended tunnel", [](S &k) { k.tunnelExtId = kHigh; }},
                                           {"destination", [](S &k) { k.destination = kHigh; }}});
    using L = RSVP_S2L_LEAF_KEY_S;
    ExpectOrder<L>(RSVP_CompareS2LLeafKey, {{"C-Type", [](L &k) { k.cType = 13; }},
                                            {"tunnel", [](L &k) { k.tunnelId = 0xFFFF; }},
                                            {"LSP", [](L &k) { k.lspId = 0xFFFF; }},
                                            {"destination", [](L &k) { k.destination = kHigh; }},
                                            {"sender", [](L &k) { k.sender = kHigh; }},
                                            {"extended tunnel", [](L &k) { k.tunnelExtId = kHigh; }},
                                            {"leaf", [](L &k) { k.subLsp.leafDest = kHigh; }},
                                            {"originator", [](L &k) { k.subLsp.subGroupOrigId = kHigh; }},
                                            {"sub-group", [](L &k) { k.subLsp.subGroupId = 0xFFFF; }}});
    using O = RSVP_OUT_BRANCH_KEY_S;
    ExpectOrder<O>(RSVP_CompareOutBranchKey, {{"interface", [](O &k) { k.ifIndex = kHigh; }},
                                              {"next hop", [](O &k) { k.nbrAddr = kHigh; }},
                                              {"label", [](O &k) { k.label = kHigh; }}});
    using C = RSVP_CACHE_KEY_S;
    ExpectOrder<C>(RSVP_CompareCacheKey, {{"LSP", [](C &k) { k.sender.lspId = 0xFFFF; }},
                                          {"sender", [](C &k) { k.sender.sender = kHigh; }},
                                          {"sub-group", [](C &k) { k.sender.subGroupId = 0xFFFF; }},
                                          {"originator", [](C &k) { k.sender.subGroupOrigId = kHigh; }},
                                          {"hop", [](C &k) { k.hop.address = kHigh; }}});
    using F = RSVP_CACHE_LEAF_KEY_S;
    ExpectOrder<F>(RSVP_Compare_Leaf, {{"LSP", [](F &k) { k.sender.lspId = 0xFFFF; }},
                                       {"leaf", [](F &k) { k.leafDest = kHigh; }},
                                       {"hop", [](F &k) { k.hop = kHigh; }}});
    ExpectOrder<S>(RSVP_Compare_Bypass, {{"tunnel", [](S &k) { k.tunnelId = 0xFFFF; }},
                                         {"destination", [](S &k) { k.destination = kHigh; }},
                                         {"source", [](S &k) { k.tunnelExtId = kHigh; }}});
}

TEST(DataKeyOrder, LeavesOutWhatIsNoPartOfTheKey)
{
    RSVP_SESSION_KEY_S a{.flags = RSVP_SESSION_GMPLS, .reserved = 7};
    RSVP_SESSION_KEY_S b{};
    EXPECT_EQ(RSVP_Compare_Sessions(&a, &b), 0);
    RSVP_SUBGROUP_KEY_S reused{.flags = RSVP_SUBGROUP_REUSED, .subGroupId = 4};
    RSVP_SUBGROUP_KEY_S own{.subGroupId = 4};
    EXPECT_EQ(RSVP_CompareSubGroupKey(&reused, &own), 0);
}

TEST_F(DataKey, BuildsKeysFromEachOther)
{
    const RSVP_SESSION_KEY_S session{
        .cType = 9, .flags = 8, .destination = 2, .reserved = 3, .tunnelId = 4, .tunnelExtId = 5};
    const RSVP_SENDER_TEMPLATE_KEY_S sender{.cType = 12, .sender = 6, .lspId = 7, .subGroupId = 8, .subGroupOrigId = 9};
    RSVP_S2L_LEAF_KEY_S key;
    std::memset(&key, 0xEE, sizeof(key));
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &session, &sender, local);
    const RSVP_S2L_LEAF_KEY_S expected{.cType = 13,
                                       .flags = 8,
                                       .tunnelId = 4,
                                       .lspId = 7,
                                       .destination = 2,
                                       .sender = 6,
                                       .tunnelExtId = 5,
                                       .subLsp = {.subGroupId = 8, .subGroupOrigId = 9, .leafDest = 2}};
    EXPECT_EQ(std::memcmp(&key, &expected, sizeof(key)), 0); // it travels in messages: no byte is left to chance

    RSVP_SESSION_KEY_S backSession;
    RSVP_GetSessionFromS2LLeafKey(&key, &backSession);
    EXPECT_EQ(backSession.cType, 13);
    EXPECT_EQ(backSession.flags, 0);
    EXPECT_EQ(RSVP_Compare_Sessions(&backSession, &session), 1); // C-Type 9 became 13
    RSVP_SENDER_TEMPLATE_KEY_S backSender;
    RSVP_GetSenderTemplateFromS2LLeafKey(&key, &backSender);
    EXPECT_EQ(RSVP_Is_Equal_SenderTemplate(&backSender, &sender), 1u);

    RSVP_P2P_LSP_KEY_S lspKey{.zero = 0x55};
    EXPECT_EQ(RSVP_GetP2pLspKeyByS2lLeafKey(&lspKey, &key, local), &lspKey);
    EXPECT_EQ(lspKey.zero, 0x55);
    EXPECT_EQ(lspKey.lspId, 7);
    EXPECT_EQ(lspKey.leafDest, 2u);
}

TEST_F(DataKey, PointToPointKeysHaveNoSubGroup)
{
    const RSVP_SESSION_KEY_S session{.cType = RSVP_SESSION_P2P, .destination = 2};
    const RSVP_SENDER_TEMPLATE_KEY_S sender{.cType = 7, .subGroupId = 8, .subGroupOrigId = 9};
    RSVP_S2L_LEAF_KEY_S key;
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &session, &sender, local);
    EXPECT_EQ(key.subLsp.subGroupId, 0);
    EXPECT_EQ(key.subLsp.subGroupOrigId, 0u);
    EXPECT_EQ(key.subLsp.leafDest, 2u);
}
