// The list of leaves in a message between the instances of a router: how many there may be, and how long each.
#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"
#include "include/rsvp_local.h"
#include "lab/tlv.h"
#include "tests/support/local_data.h"

// Builds lists of leaves with a count in front, decodes them, and compares the result, the count
// and the array. The fixture adds nothing to its base but a name for the tests.
class InstanceMessage : public LocalDataTest
{
};

TEST_F(InstanceMessage, HasOneLeafTo1024)
{
    const struct {
        const char *name;
        uint32_t count;
        uint32_t sent;
        uint32_t words; // of each
        uint32_t result;
    } rows[] = {
        {"none", 0, 0, 1, RSVP_DI_BAD_LEAVES},
        {"none, but some follow", 0, 3, 1, RSVP_DI_BAD_LEAVES},
        {"one", 1, 1, 1, RSVP_OK},
        {"as many as there is room for", 1024, 1024, 1, RSVP_OK},
        {"as many, and more follow", 1024, 1030, 1, RSVP_OK},
        {"one too many", 1025, 1025, 1, RSVP_DI_BAD_LEAVES},
        {"all ones", 0xFFFFFFFF, 4, 1, RSVP_DI_BAD_LEAVES},
        {"fewer than announced", 4, 3, 1, RSVP_DI_BAD_LEAVES},
        {"of a newer instance, which says more of each", 3, 3, 2, RSVP_OK},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Fields value;
        value.U32(row.count);
        // The first word of a leaf is its number and further words are all ones. A decoder that
        // took three leaves of two words for single words would therefore store 0xFFFFFFFF as the
        // second leaf.
        for (uint32_t leaf = 1; leaf <= row.sent; leaf++)
            for (uint32_t word = 0; word < row.words; word++)
                value.U32(word == 0 ? leaf : 0xFFFFFFFF);
        const Bytes &bytes = value.bytes;
        // The longest value has 4 + 1030 * 4 = 4124 bytes, so the cast loses nothing.
        const RSVP_PEER_TLV_S tlv{.length = static_cast<uint16_t>(bytes.size()),
                                  .value = {bytes.data(), bytes.data() + bytes.size(), true}};
        // One element more than the maximum, all set to 7, shows a write behind the last leaf even
        // when the list is full.
        std::vector<uint32_t> leaves(RSVP_MAX_TRANS_LEAVES + 1, 7);
        uint32_t count = 0;
        EXPECT_EQ(RSVP_DecRsvpDiLeafTlv(&count, leaves.data(), &tlv, local), row.result);
        EXPECT_EQ(count, row.result == RSVP_OK ? row.count : 0);
        for (uint32_t i = 0; i < count; i++)
            ASSERT_EQ(leaves[i], i + 1);
        // After a failure count is 0, so this checks that not even the first element was written.
        EXPECT_EQ(leaves[count], 7u) << "behind the last one";
    }
}
