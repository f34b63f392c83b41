// Digests, stored secrets and keychains.
#include <cstring>

#include <gtest/gtest.h>

#include "platform/sim/host.h"
#include "platform/sim/secrets.h"
#include "tests/support/hex.h"

using namespace std::chrono_literals;

namespace
{
// Compares digests with published ones, tries to open stored secrets that were altered, cut or
// labelled otherwise, and moves a keychain through the time windows of its keys. Decrypt serves
// the secrets test: it fills the buffer with 'x' first, so a terminator found there was written by
// the call, and returns the text before it. The Keychain fixture computes a digest with a key and
// has it validated through the same handle, so simulated time decides which keys are accepted.
uint32_t Decrypt(const std::string &stored, std::string *plain, uint32_t room = 433,
                 const char *label = CRYPT_LABEL_AUTH)
{
    std::vector<char> out(room, 'x');
    const uint32_t result =
        QOD_CRYPT_Decrypt_Sec(stored.data(), static_cast<uint32_t>(stored.size()), out.data(), room, 1, label);
    EXPECT_NE(std::memchr(out.data(), 0, room), nullptr) << "always terminated";
    *plain = out.data();
    return result;
}
} // namespace

TEST(Secrets, HmacMd5GivesThePublishedDigests) // RFC 2202
{
    // The key of 80 bytes is longer than the MD5 block of 64 bytes, so it has to be hashed before
    // use.
    static const struct {
        std::string key;
        std::string data;
        const char *digest;
    } kCases[] = {
        {std::string(16, '\x0b'), "Hi There", "9294727a3638bb1c13f48ef8158bfc9d"},
        {"Jefe", "what do ya want for nothing?", "750c783e6ab0b503eaa86e310a5db738"},
        {std::string(80, '\xaa'), "Test Using Larger Than Block-Size Key - Hash Key First",
         "6b1ab7fe4bd7bf8f0b62e6ce61b9d0cd"},
        {"", "", "74e6f7298a9c2d168935f58c001bad88"},
    };
    for (const auto &row : kCases) {
        SCOPED_TRACE(row.data);
        CRYPT_HMAC_CTX ctx;
        uint8_t mac[16];
        uint32_t len = 0;
        ASSERT_EQ(CRYPT_hmacInit(&ctx, CRYPT_HMAC_MD5, row.key.data(), static_cast<uint32_t>(row.key.size())), 0u);
        ASSERT_EQ(CRYPT_hmacUpdate(&ctx, row.data.data(), static_cast<uint32_t>(row.data.size())), 0u);
        ASSERT_EQ(CRYPT_hmacFinal(&ctx, mac, &len), 0u);
        EXPECT_EQ(ToHex(mac, len), row.digest);
    }
    CRYPT_HMAC_CTX abandoned; // freed with its scope
    CRYPT_hmacInit(&abandoned, CRYPT_HMAC_MD5, "k", 1);
    // An unknown algorithm is refused, also for a context that was set up before.
    EXPECT_EQ(CRYPT_hmacInit(&abandoned, 45, "k", 1), 1u);
}

TEST(Secrets, AStoredSecretOpensOnlyUnalteredAndUnderItsLabel)
{
    Loop loop;
    const Crypto crypto("key of the process");
    const std::string stored = EncryptSecret("pass word", CRYPT_LABEL_AUTH);
    EXPECT_NE(stored, EncryptSecret("pass word", CRYPT_LABEL_AUTH)) << "equal secrets look different";
    std::string plain;
    EXPECT_EQ(Decrypt(stored, &plain), 0u);
    EXPECT_EQ(plain, "pass word");
    EXPECT_EQ(Decrypt(stored + std::string(20, '\0'), &plain), 0u) << "a field of fixed width";
    // The text has 9 characters, so 10 bytes are just enough with the terminator.
    EXPECT_EQ(Decrypt(stored, &plain, 10), 0u);
    // An empty field means that no secret is stored, which is not an error.
    EXPECT_EQ(Decrypt("", &plain), 0u);
    EXPECT_EQ(plain, "");

    EXPECT_EQ(Decrypt(stored, &plain, 9), 1u) << "no room for the end";
    EXPECT_EQ(Decrypt(stored, &plain, 433, CRYPT_LABEL_POLICY), 1u);
    // Each character is altered in turn, to 'B' where it is 'A' already, so that the text surely
    // differs. Each shorter length is tried too, and only the cut to nothing opens, as the empty
    // field above.
    for (size_t at = 0; at < stored.size(); at++) {
        std::string altered = stored;
        altered[at] = altered[at] == 'A' ? 'B' : 'A';
        EXPECT_EQ(Decrypt(altered, &plain), 1u) << at;
        EXPECT_EQ(plain, "") << at;
        EXPECT_EQ(Decrypt(stored.substr(0, at), &plain), at == 0 ? 0u : 1u) << at;
    }

    // 128 characters are the limit. One more gives an empty string instead of a shortened secret.
    const std::string longest(128, 'x');
    EXPECT_EQ(Decrypt(EncryptSecret(longest, CRYPT_LABEL_AUTH), &plain), 0u);
    EXPECT_EQ(plain, longest);
    EXPECT_EQ(EncryptSecret(longest + "x", CRYPT_LABEL_AUTH), "");
}

TEST(Secrets, SimulatedRunsDrawTheSameNumbersForTheSameSeed)
{
    // Each call has a loop of its own and so starts again from the seed. 13 is no multiple of a
    // word, so the last bytes have to be filled from part of one.
    const auto draw = [](uint64_t seed) {
        Loop loop(Clock::Simulated, seed);
        uint8_t bytes[13] = {};
        EXPECT_EQ(CRYPT_random(bytes, sizeof(bytes)), 0u);
        return ToHex(bytes, sizeof(bytes));
    };
    EXPECT_EQ(draw(1), draw(1));
    EXPECT_NE(draw(1), draw(2));

    Loop loop;
    Crypto crypto;
    // From here on the generator reports failure and must leave the buffer alone, so the word
    // keeps its 5.
    crypto.Fail();
    uint32_t word = 5;
    EXPECT_EQ(CRYPT_random(&word, sizeof(word)), 1u);
    EXPECT_EQ(word, 5u);
}

class Keychain : public testing::Test
{
  protected:
    // The members declared below are complete before this body runs, so the component and the
    // store can be used here.
    Keychain()
    {
        const KEYCH_PARAM_S param = {.cid = component.Cid()};
        EXPECT_EQ(KEYCH_Initialize(&param, &handle), 0u);
        // Key 1 sends until the change and is accepted for 10 s longer; key 2 sends from the
        // change and is accepted 10 s earlier. With the change at 60 s, both are accepted from 50
        // s to 70 s, so packets on their way survive it.
        const Loop::Time change = loop.SinceEpoch() + 60s;
        store.SetKey(7, {1, KEYCH_HMAC_MD5, "Jefe", {.to = change}, {.to = change + 10s}});
        store.SetKey(7, {2, KEYCH_HMAC_SHA256, "Jefe", {.from = change}, {.from = change - 10s}});
    }
    ~Keychain() override { KEYCH_DeInitialize(handle); }

    // Gives 0 when no key may send or the handle is refused; the keys of the tests start at 1.
    uint32_t SendingKey()
    {
        KEYCH_KEY_S key = {};
        return KEYCH_GetActiveSendKeyIdInfo(handle, 7, &key) == 0 ? key.keyId : 0;
    }
    // The digest that the key gives, checked by the receiver.
    uint32_t SendAndCheck(uint32_t keyId, uint32_t algorithm, uint32_t len)
    {
        const SEG_S data = {"what do ya want for nothing?", 28};
        const SEG_LIST_S list = {1, &data};
        const KEYCH_REF_S key = {7, keyId, algorithm, 0};
        uint8_t out12[12];
        std::vector<uint8_t> mac(len);
        // 99 says that no digest could be computed. It stays apart from the results of the
        // validation, 0 for accepted and 1 for refused.
        if (KEYCH_ComputeMac(handle, &key, &list, mac.data(), len, algorithm, 1, 0) != 0)
            return 99;
        digest = ToHex(mac.data(), len);
        const KEYCH_AUTH_S request = {7, keyId, 12, mac.data(), len};
        return KEYCH_ValidateAuthPacket(handle, &request, &data, out12);
    }

    Loop loop;
    Router router{loop, "A"};
    Component &component = router.Add({});
    KeychainStore store{router};
    void *handle = nullptr;
    std::string digest;
};

TEST_F(Keychain, KeysRollOverAtTheEdgesOfTheirWindows)
{
    EXPECT_EQ(SendingKey(), 1u);
    EXPECT_EQ(SendAndCheck(2, KEYCH_HMAC_SHA256, 32), 1u) << "not accepted yet";
    // Just before the change key 1 still sends, while key 2 has been accepted since 50 s.
    loop.RunFor(60s - 1us);
    EXPECT_EQ(SendingKey(), 1u);
    EXPECT_EQ(SendAndCheck(2, KEYCH_HMAC_SHA256, 32), 0u);
    // The start belongs to a window: exactly at 60 s key 2 sends.
    loop.RunFor(1us);
    EXPECT_EQ(SendingKey(), 2u);
    EXPECT_EQ(SendAndCheck(1, KEYCH_HMAC_MD5, 16), 0u) << "what is still on its way";
    // The end does not belong to a window: exactly at 70 s key 1 is refused.
    loop.RunFor(10s);
    EXPECT_EQ(SendAndCheck(1, KEYCH_HMAC_MD5, 16), 1u);
    KEYCH_STATUS_S status = {};
    ASSERT_EQ(KEYCH_GetKCStatus(handle, 7, &status), 0u);
    EXPECT_EQ(status.count, 2u);
    EXPECT_EQ(status.key[0].accepts, 0u);
    EXPECT_EQ(status.key[1].accepts, 1u);
    EXPECT_EQ(KEYCH_GetKCStatus(handle, 8, &status), 1u);
}

TEST_F(Keychain, CompatibilityCutsTheLongDigests)
{
    loop.RunFor(60s);
    EXPECT_EQ(SendAndCheck(2, KEYCH_HMAC_SHA256, 32), 0u);
    EXPECT_EQ(digest, "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843"); // RFC 4231
    // A digest of 16 bytes can be computed but is not accepted while compatibility is off.
    EXPECT_EQ(SendAndCheck(2, KEYCH_HMAC_SHA256, 16), 1u);
    // Now a SHA-256 digest counts with its first 16 bytes, so the short form is accepted and the
    // full one of 32 bytes refused.
    store.SetCompatible(7, true);
    EXPECT_EQ(KEYCH_IsAlgoCompatibleEnable(handle, 7), 1u);
    EXPECT_EQ(SendAndCheck(2, KEYCH_HMAC_SHA256, 16), 0u);
    EXPECT_EQ(digest, "5bdcc146bf60754e6a042426089575c7");
    EXPECT_EQ(SendAndCheck(2, KEYCH_HMAC_SHA256, 32), 1u);
    // SHA-256 has no 33 bytes to give, so computing fails before anything is validated.
    EXPECT_EQ(SendAndCheck(2, KEYCH_HMAC_SHA256, 33), 99u);
    store.SetKey(7, {3, 9, "of an unknown algorithm", {}, {}});
    EXPECT_EQ(SendAndCheck(3, 9, 0), 99u);
}

TEST_F(Keychain, AHandleThatHasEndedNamesNothing)
{
    KEYCH_DeInitialize(handle);
    EXPECT_EQ(KEYCH_CreateConfig(handle, 0, 7), 1u);
    // The refusal of the ended handle shows as 0 here.
    EXPECT_EQ(SendingKey(), 0u);
    EXPECT_EQ(KEYCH_DeInitialize(nullptr), 0u);
}
