// Everything that needs libcrypto.
#include "platform/secrets.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <set>

#include <openssl/core_names.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/params.h>
#include <openssl/rand.h>

#include "platform/bytes.h"
#include "platform/config.h"
#include "platform/sim/host.h"
#include "platform/sim/log.h"
#include "platform/sim/registry.h"
#include "platform/sim/secrets.h"

namespace
{
// The keychain stores use the same kind, IdKind::Secrets, under the number of their router; the
// number tells them apart from these settings.
constexpr uint32_t kProcess = 0; // the number under which the settings of the process are registered
constexpr size_t kNonceSize = 12;
constexpr size_t kTagSize = 16;
// Holds for the plain text in both directions: EncryptSecret refuses more, and OpenSecret refuses
// a stored form that would yield more.
constexpr size_t kLongestSecret = 128;
constexpr std::string_view kStoredForm = "$1$";

struct CipherFree {
    void operator()(EVP_CIPHER_CTX *ctx) const { EVP_CIPHER_CTX_free(ctx); }
};
using CipherCtx = std::unique_ptr<EVP_CIPHER_CTX, CipherFree>;

// Bytes that are wiped before their memory goes.
struct SecretBytes {
    uint8_t bytes[kNonceSize + kLongestSecret + kTagSize + 4];
    SecretBytes() : bytes{} {}
    SecretBytes(const SecretBytes &) = delete;
    SecretBytes &operator=(const SecretBytes &) = delete;
    ~SecretBytes() { OPENSSL_cleanse(bytes, sizeof(bytes)); }
};

// Null while no Crypto object is registered; callers then fall back to a random key and to normal
// operation.
const Crypto *Settings()
{
    return Registry::Find<Crypto>(IdKind::Secrets, kProcess);
}

// Lets the registered Crypto make digests and CRYPT_random fail on demand. Encrypting and opening
// stored secrets do not ask it.
bool IsFailing()
{
    const Crypto *settings = Settings();
    return settings && settings->IsFailing();
}

// The 32 bytes for AES-256. The fallback key is drawn once, at the first call without settings,
// and then stays for the life of the process. A secret encrypted under it does not open once a
// Crypto with another key is registered, and the other way round.
const uint8_t *ProcessKey()
{
    if (const Crypto *settings = Settings())
        return settings->Key();
    static const struct Random {
        uint8_t bytes[32];
        Random() : bytes{}
        {
            if (RAND_bytes(bytes, sizeof(bytes)) != 1)
                std::abort(); // a key that everybody can guess would protect nothing
        }
    } kRandom;
    return kRandom.bytes;
}

// A digest in progress, or null. 'key' may be empty, but not null.
EVP_MAC_CTX *StartHmac(const char *digest, const void *key, size_t len)
{
    static EVP_MAC *const kHmac = EVP_MAC_fetch(nullptr, "HMAC", nullptr); // kept: fetching costs more than a digest
    EVP_MAC_CTX *ctx = kHmac ? EVP_MAC_CTX_new(kHmac) : nullptr;
    char name[16] = {};
    // The parameter takes a pointer to non-const characters, hence the copy. The zeroed array and
    // the limit of 15 characters keep it terminated, which the length 0 below relies on.
    std::strncpy(name, digest, sizeof(name) - 1);
    const OSSL_PARAM params[] = {OSSL_PARAM_construct_utf8_string(OSSL_MAC_PARAM_DIGEST, name, 0),
                                 OSSL_PARAM_construct_end()};
    if (ctx && EVP_MAC_init(ctx, static_cast<const uint8_t *>(key), len, params) == 1)
        return ctx;
    EVP_MAC_CTX_free(ctx);
    return nullptr;
}

struct Algorithm {
    const char *digest;
    uint32_t size;
};

// An unknown code gives a null digest and size 0. ComputeMac refuses on the null digest, and
// MacLength passes the 0 on.
Algorithm AlgorithmOf(uint32_t code)
{
    switch (code) {
    case KEYCH_HMAC_MD5:
        return {"MD5", 16};
    case KEYCH_HMAC_SHA1:
        return {"SHA1", 20};
    case KEYCH_HMAC_SHA256:
    case KEYCH_HMAC_SHA256_B:
        return {"SHA256", 32};
    default:
        return {nullptr, 0};
    }
}

// The first 'len' bytes of the digest over all segments.
bool ComputeMac(const KeychainKey &key, const SEG_LIST_S &data, void *out, uint32_t len)
{
    const Algorithm algorithm = AlgorithmOf(key.algorithm);
    uint8_t mac[EVP_MAX_MD_SIZE];
    size_t macLen = 0;
    // A length below the digest size is allowed and cuts the digest; a greater one is refused,
    // since there are no bytes to fill it with.
    if (IsFailing() || !algorithm.digest || len > algorithm.size)
        return false;

    // Its destructor frees the digest on every way out, also when a segment fails halfway.
    CRYPT_HMAC_CTX hmac;
    hmac.ctx = StartHmac(algorithm.digest, key.secret.data(), key.secret.size());
    bool isDone = hmac.ctx != nullptr;
    for (uint32_t i = 0; isDone && i < data.count; i++)
        isDone = EVP_MAC_update(hmac.ctx, static_cast<const uint8_t *>(data.seg[i].start), data.seg[i].len) == 1;
    isDone = isDone && EVP_MAC_final(hmac.ctx, mac, &macLen, sizeof(mac)) == 1 && macLen == algorithm.size;
    // The caller's buffer is written only after the whole digest has succeeded, so a failure
    // leaves it as it was.
    if (isDone)
        std::memcpy(out, mac, len);
    return isDone;
}

// Number of bytes that the text stands for, or -1. Only the one text that encoding gives is taken.
int DecodeBase64(std::string_view text, SecretBytes *out)
{
    uint8_t again[(sizeof(out->bytes) + 2) / 3 * 4 + 1];
    // The decoder writes three bytes for every four characters, padding included, so the room is
    // checked against whole groups and not against the final size.
    if (text.empty() || text.size() / 4 * 3 > sizeof(out->bytes))
        return -1;
    int size =
        EVP_DecodeBlock(out->bytes, reinterpret_cast<const uint8_t *>(text.data()), static_cast<int>(text.size()));
    // EVP_DecodeBlock counts padding as data. 34 stored bytes are 48 characters ending in "==": it
    // returns 36, and 2 are taken off. Its failure value -1 stays negative and is caught below.
    size -= text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
    if (size <= 0)
        return -1;
    // The decoder also accepts white space around the text and stray bits before the padding.
    // Encoding the result again and comparing rejects these variants, so one secret and nonce have
    // a single valid text.
    EVP_EncodeBlock(again, out->bytes, size);
    return text == reinterpret_cast<const char *>(again) ? size : -1;
}

// Binds a secret to its label and to the key of the process.
bool StartCipher(EVP_CIPHER_CTX *ctx, const uint8_t *nonce, const char *label, bool isEncrypting)
{
    int len = 0;
    return ctx && EVP_CipherInit_ex(ctx, EVP_aes_256_gcm(), nullptr, ProcessKey(), nonce, isEncrypting) == 1 &&
           EVP_CipherUpdate(ctx, nullptr, &len, reinterpret_cast<const uint8_t *>(label),
                            static_cast<int>(std::strlen(label))) == 1;
}

// Length of the secret that 'stored' (nonce, cipher text, tag) holds, or -1.
int OpenSecret(uint8_t *stored, size_t size, const char *label, uint8_t *plain)
{
    if (size < kNonceSize + kTagSize || size > kNonceSize + kLongestSecret + kTagSize)
        return -1;
    const size_t textSize = size - kNonceSize - kTagSize;
    const CipherCtx ctx(EVP_CIPHER_CTX_new());
    int len = 0;
    int rest = 0;
    // The order matters: the tag must be set before the final call, because that call compares it
    // and decides whether the text is genuine.
    const bool isRight =
        StartCipher(ctx.get(), stored, label, false) &&
        EVP_CipherUpdate(ctx.get(), plain, &len, stored + kNonceSize, static_cast<int>(textSize)) == 1 &&
        EVP_CIPHER_CTX_ctrl(ctx.get(), EVP_CTRL_GCM_SET_TAG, kTagSize, stored + size - kTagSize) == 1 &&
        EVP_CipherFinal_ex(ctx.get(), plain + len, &rest) == 1;
    return isRight ? len + rest : -1;
}

// A handle carries a registry number, not an address. A null handle or one whose client has been
// removed is therefore looked up and not dereferenced.
KeychainStore::Client *ClientOf(const void *handle)
{
    return Registry::Find<KeychainStore::Client>(IdKind::KeychainLib, NumberOf(handle));
}

// Gives null both for an unknown client and for an unknown keychain. It does not ask whether the
// client has noted an interest in the keychain.
const KeychainStore::Keychain *KeychainOf(const void *handle, uint32_t keychain)
{
    const KeychainStore::Client *client = ClientOf(handle);
    return client ? client->store->Find(keychain) : nullptr;
}

// Without an active loop the time is zero, the epoch, and the windows of the keys are judged by
// that.
Loop::Time CalendarNow()
{
    const Loop *loop = Loop::Active();
    return loop ? loop->SinceEpoch() : Loop::Time{};
}
} // namespace

// A given text is hashed with SHA-256 to fill the key, so the same text opens the same stored
// secrets in a later run. An empty text gives a random key, and what is encrypted under it cannot
// be opened after this object is gone.
Crypto::Crypto(std::string_view processKey) : key{}
{
    unsigned len = sizeof(key);
    const bool isReady = processKey.empty()
                             ? RAND_bytes(key, sizeof(key)) == 1
                             : EVP_Digest(processKey.data(), processKey.size(), key, &len, EVP_sha256(), nullptr) == 1;
    if (!isReady)
        std::abort(); // a key that everybody can guess would protect nothing
    Registry::Put(IdKind::Secrets, kProcess, this);
}

Crypto::~Crypto()
{
    OPENSSL_cleanse(key, sizeof(key));
    // Another object may have been registered since; its entry must stay.
    if (Settings() == this)
        Registry::Remove(IdKind::Secrets, kProcess);
}

// Gives "$1$" and the Base64 text of nonce, cipher text and tag. A secret of 6 bytes takes 12 + 6
// + 16 = 34 bytes, thus 48 characters, 51 with the prefix. A success is never empty, so an empty
// result means failure. Two calls with the same secret give different texts because of the nonce.
std::string EncryptSecret(std::string_view plain, const char *label)
{
    if (plain.size() > kLongestSecret || !label)
        return {};
    uint8_t stored[kNonceSize + kLongestSecret + kTagSize] = {};
    const CipherCtx ctx(EVP_CIPHER_CTX_new());
    int len = 0;
    int rest = 0;
    uint8_t *const text = stored + kNonceSize;
    // Always true randomness: a nonce that a second run of the same scenario uses again would give the secrets away.
    if (RAND_bytes(stored, kNonceSize) != 1 || !StartCipher(ctx.get(), stored, label, true) ||
        EVP_CipherUpdate(ctx.get(), text, &len, reinterpret_cast<const uint8_t *>(plain.data()),
                         static_cast<int>(plain.size())) != 1 ||
        EVP_CipherFinal_ex(ctx.get(), text + len, &rest) != 1 ||
        EVP_CIPHER_CTX_ctrl(ctx.get(), EVP_CTRL_GCM_GET_TAG, kTagSize, text + len + rest) != 1)
        return {};

    const size_t size = kNonceSize + plain.size() + kTagSize;
    uint8_t encoded[(sizeof(stored) + 2) / 3 * 4 + 1];
    EVP_EncodeBlock(encoded, stored, static_cast<int>(size));
    return std::string(kStoredForm) + reinterpret_cast<const char *>(encoded);
}

uint32_t QOD_CRYPT_Decrypt_Sec(const char *in, uint32_t inLen, char *out, uint32_t outSize, uint32_t, const char *label)
{
    if (!out || outSize == 0)
        return WrongUse();
    // Wiping first means that each later failure leaves an empty text, and that the copy below is
    // already terminated.
    OPENSSL_cleanse(out, outSize);
    if (!in || !label)
        return WrongUse();

    // The field need not contain a NUL when it is full, so the search stops at inLen.
    std::string_view text(in, strnlen(in, inLen));
    if (text.empty())
        return 0;
    if (!text.starts_with(kStoredForm))
        return 1;
    text.remove_prefix(kStoredForm.size());
    SecretBytes stored;
    SecretBytes plain;
    const int size = DecodeBase64(text, &stored);
    const int len = size < 0 ? -1 : OpenSecret(stored.bytes, static_cast<size_t>(size), label, plain.bytes);
    // One byte is kept for the NUL: a buffer of 16 takes a secret of at most 15 bytes.
    if (len < 0 || static_cast<uint32_t>(len) >= outSize)
        return 1;
    std::memcpy(out, plain.bytes, static_cast<size_t>(len));
    return 0;
}

CRYPT_HMAC_CTX::~CRYPT_HMAC_CTX()
{
    EVP_MAC_CTX_free(ctx);
}

uint32_t CRYPT_HMAC_size(uint32_t algorithm)
{
    return algorithm == CRYPT_HMAC_MD5 ? 16 : 0;
}

uint32_t CRYPT_hmacInit(CRYPT_HMAC_CTX *ctx, uint32_t algorithm, const void *key, uint32_t len)
{
    if (!ctx || algorithm != CRYPT_HMAC_MD5 || (!key && len != 0))
        return WrongUse();
    // Lets a context be started again without a leak. If the new start fails, the pointer is null
    // and a later update or final call ends in WrongUse.
    EVP_MAC_CTX_free(ctx->ctx);
    ctx->ctx = IsFailing() ? nullptr : StartHmac("MD5", key ? key : "", len);
    return ctx->ctx ? 0 : 1;
}

uint32_t CRYPT_hmacUpdate(CRYPT_HMAC_CTX *ctx, const void *data, uint32_t len)
{
    if (!ctx || !ctx->ctx || (!data && len != 0))
        return WrongUse();
    return EVP_MAC_update(ctx->ctx, static_cast<const uint8_t *>(data), len) == 1 ? 0 : 1;
}

uint32_t CRYPT_hmacFinal(CRYPT_HMAC_CTX *ctx, void *out, uint32_t *len)
{
    if (!ctx || !ctx->ctx || !out || !len)
        return WrongUse();
    size_t size = 0;
    // The size passed is the room assumed in 'out': the caller must provide 16 bytes, whatever
    // '*len' holds on entry, since it is only written.
    if (EVP_MAC_final(ctx->ctx, static_cast<uint8_t *>(out), &size, CRYPT_HMAC_size(CRYPT_HMAC_MD5)) != 1)
        return 1;
    *len = static_cast<uint32_t>(size);
    return 0;
}

uint32_t CRYPT_random(void *out, uint32_t len)
{
    if (!out && len != 0)
        return WrongUse();
    if (IsFailing())
        return 1;
    Loop *loop = Loop::Active();
    // Only a simulated loop gives repeatable numbers; otherwise they come from OpenSSL.
    if (!loop || !loop->IsSimulated())
        return RAND_bytes(static_cast<uint8_t *>(out), static_cast<int>(len)) == 1 ? 0 : 1;

    auto *at = static_cast<uint8_t *>(out);
    for (uint32_t done = 0; done < len;) { // the same run for the same seed
        const uint64_t number = loop->Random();
        // Each draw gives 8 bytes: a request for 20 takes 8, 8 and 4 and drops the rest of the
        // third number. The length thus decides how many numbers are used up, and changing it
        // shifts what later callers draw in the same run.
        const uint32_t part = std::min<uint32_t>(len - done, sizeof(number));
        std::memcpy(at + done, &number, part);
        done += part;
    }
    return 0;
}

KeychainStore::KeychainStore(Router &router) : number(router.Number())
{
    Registry::Put(IdKind::Secrets, number, this);
}

KeychainStore::~KeychainStore()
{
    // RemoveClient erases the entry, so the loop takes the first one anew each time. Afterwards
    // the handles still held by components find nothing.
    while (!clients.empty())
        RemoveClient(clients.begin()->first);
    if (Registry::Find<KeychainStore>(IdKind::Secrets, number) == this)
        Registry::Remove(IdKind::Secrets, number);
}

KeychainKey::~KeychainKey()
{
    OPENSSL_cleanse(secret.data(), secret.size());
}

// Creates the keychain when needed and replaces a key with the same id. Pointers that Find or
// Sending gave for the old key are invalid afterwards.
void KeychainStore::SetKey(uint16_t keychain, KeychainKey key)
{
    std::map<uint16_t, KeychainKey> &keys = keychains[keychain].keys;
    keys.erase(key.id); // assigning might free the old secret as it stands
    keys.emplace(key.id, key);
}

// The keychain stays when its last key goes: Find still gives it, and Sending then gives null.
void KeychainStore::RemoveKey(uint16_t keychain, uint16_t id)
{
    keychains[keychain].keys.erase(id);
}

void KeychainStore::SetCompatible(uint16_t keychain, bool isOn)
{
    keychains[keychain].isCompatible = isOn;
}

const KeychainStore::Keychain *KeychainStore::Find(uint32_t keychain) const
{
    const auto found = keychains.find(keychain);
    return found == keychains.end() ? nullptr : &found->second;
}

uint32_t KeychainStore::AddClient()
{
    const uint32_t client = Registry::NewNumber(IdKind::KeychainLib);
    // The registry keeps the address of the entry inside 'clients', so that container must not
    // move its elements.
    Registry::Put(IdKind::KeychainLib, client, &(clients[client] = {this, {}}));
    return client;
}

void KeychainStore::RemoveClient(uint32_t client)
{
    // Unregistered first, so that the registry never points to an erased entry.
    Registry::Remove(IdKind::KeychainLib, client);
    clients.erase(client);
}

const KeychainKey *KeychainStore::Keychain::Find(uint32_t id) const
{
    // Without the range check, the id 65537 would be cut to 1 and find the wrong key.
    const auto found = id <= UINT16_MAX ? keys.find(static_cast<uint16_t>(id)) : keys.end();
    return found == keys.end() ? nullptr : &found->second;
}

// Send windows may overlap while keys change over; the one that started last wins. With key 1 from
// 08:00 and key 2 from 12:00, both still open, key 1 sends at 10:00 and key 2 at 13:00. For equal
// starts the lowest id stays, since the map runs in order of ids and the comparison is strict.
const KeychainKey *KeychainStore::Keychain::Sending(Loop::Time now) const
{
    const KeychainKey *latest = nullptr;
    for (const auto &[id, key] : keys)
        if (key.send.Holds(now) && (!latest || key.send.from > latest->send.from))
            latest = &key;
    return latest;
}

uint32_t KeychainStore::Keychain::MacLength(const KeychainKey &key) const
{
    const uint32_t size = AlgorithmOf(key.algorithm).size;
    // Only the 32 bytes of SHA-256 are shortened; MD5 keeps 16 and SHA-1 keeps 20. Sender and
    // receiver both take their length from here, so they agree on it.
    return isCompatible && size == 32 ? 16 : size;
}

uint32_t KEYCH_Initialize(const KEYCH_PARAM_S *param, void **handle)
{
    if (!param || !handle)
        return WrongUse();
    // The way to the store leads from the component to its router, so components of one router
    // share the keychains.
    auto *component = Registry::Find<Component>(IdKind::Cid, param->cid);
    auto *store = component ? Registry::Find<KeychainStore>(IdKind::Secrets, component->Home().Number()) : nullptr;
    if (!store)
        return WrongUse();
    void *client = HandleOf(store->AddClient());
    // The component may have called KEYCH_DeInitialize itself by then; the second call finds no
    // client and does nothing.
    component->OnEnd([client] { KEYCH_DeInitialize(client); }); // a lost board does not do it
    *handle = client;
    return 0;
}

uint32_t KEYCH_DeInitialize(void *handle)
{
    if (const KeychainStore::Client *client = ClientOf(handle))
        client->store->RemoveClient(NumberOf(handle));
    return 0;
}

uint32_t KEYCH_CreateConfig(void *handle, uint32_t, uint16_t keychain)
{
    KeychainStore::Client *client = ClientOf(handle);
    if (!client)
        return WrongUse();
    // Noting a keychain twice changes nothing. The set only selects what KEYCH_ReceiveMsg shows;
    // computing and validating work without it.
    client->used.insert(keychain);
    return 0;
}

uint32_t KEYCH_UpdateConfig(void *handle, uint32_t vs, uint16_t keychain)
{
    return KEYCH_CreateConfig(handle, vs, keychain);
}

uint32_t KEYCH_DeleteConfig(void *handle, uint16_t keychain)
{
    KeychainStore::Client *client = ClientOf(handle);
    if (!client)
        return WrongUse();
    client->used.erase(keychain);
    return 0;
}

uint32_t KEYCH_GetActiveSendKeyIdInfo(void *handle, uint16_t keychain, KEYCH_KEY_S *key)
{
    if (!key)
        return WrongUse();
    const KeychainStore::Keychain *chain = KeychainOf(handle, keychain);
    // When no key sends now, the result is 1 and '*key' stays untouched. Otherwise the fields not
    // named below become zero.
    const KeychainKey *sending = chain ? chain->Sending(CalendarNow()) : nullptr;
    if (!sending)
        return 1;
    *key = {.keyId = sending->id, .algorithm = sending->algorithm, .macLen = chain->MacLength(*sending)};
    return 0;
}

uint32_t KEYCH_IsAlgoCompatibleEnable(void *handle, uint16_t keychain)
{
    const KeychainStore::Keychain *chain = KeychainOf(handle, keychain);
    return chain && chain->isCompatible ? 1 : 0;
}

uint32_t KEYCH_ComputeMac(void *handle, const KEYCH_REF_S *key, const SEG_LIST_S *data, void *out, uint32_t macLen,
                          uint32_t algorithm, uint32_t, uint32_t)
{
    if (!key || !data || (!data->seg && data->count != 0) || !out)
        return WrongUse();
    const KeychainStore::Keychain *chain = KeychainOf(handle, key->keychain);
    const KeychainKey *found = chain ? chain->Find(key->keyId) : nullptr;
    // The caller's algorithm must still be that of the key, which may have been replaced since it
    // was looked up. The clock is not asked here: picking a key that sends now is the part of
    // KEYCH_GetActiveSendKeyIdInfo.
    const bool isDone = found && found->algorithm == algorithm && ComputeMac(*found, *data, out, macLen);
    return isDone ? 0 : 1;
}

uint32_t KEYCH_ValidateAuthPacket(void *handle, const KEYCH_AUTH_S *request, const SEG_S *data, void *out12)
{
    if (!request || !request->digest || !data || !out12)
        return WrongUse();
    // Cleared before the lookup, so these 12 bytes are zero for a right and for a wrong digest
    // alike.
    std::memset(out12, 0, 12);
    const KeychainStore::Keychain *chain = KeychainOf(handle, request->keychain);
    const KeychainKey *key = chain ? chain->Find(request->keyId) : nullptr;
    uint8_t mac[EVP_MAX_MD_SIZE] = {};
    // The length must match exactly: a SHA-256 key wants 32 bytes, or 16 in compatibility mode,
    // and neither is taken for the other. Zero is refused by itself, because a key of an unknown
    // algorithm has length 0 and comparing no bytes would succeed.
    if (!key || !key->accept.Holds(CalendarNow()) || request->len == 0 || request->len != chain->MacLength(*key) ||
        !ComputeMac(*key, {1, data}, mac, request->len))
        return 1;
    // Takes the same time wherever the first difference lies, unlike memcmp, so timing does not
    // tell how much of a guess was right.
    return CRYPTO_memcmp(mac, request->digest, request->len) == 0 ? 0 : 1;
}

uint32_t KEYCH_GetKCStatus(void *handle, uint16_t keychain, KEYCH_STATUS_S *status)
{
    if (!status)
        return WrongUse();
    const KeychainStore::Keychain *chain = KeychainOf(handle, keychain);
    if (!chain)
        return 1;
    *status = {};
    for (const auto &[id, key] : chain->keys) {
        // Keys beyond the 63 places are left out. The places are filled in order of key ids and do
        // not hold the id itself.
        if (status->count == std::size(status->key))
            break;
        status->key[status->count++].accepts = key.accept.Holds(CalendarNow()) ? 1 : 0;
    }
    return 0;
}

uint32_t KEYCH_HandleTimeOut(void *, uint32_t, void *)
{
    return 0; // the active key is found by the clock: no timer is ever started
}

// One record per key of every keychain that the component uses: keychain, key, algorithm, 1 when it sends now, 1 when
// it accepts now. The secrets stay here.
uint32_t KEYCH_ReceiveMsg(void *handle, const void *req, const void *atom, CMF_RSP **)
{
    const KeychainStore::Client *client = ClientOf(handle);
    uint32_t classId = 0;
    CMF_RSP *own = nullptr;
    // The response is created last, so when the client or the class is missing there is nothing to
    // free.
    if (!client || CMF_GetClassId(atom, &classId) != 0 || CMF_CreateMsg(req, CMF_RSP_KIND, &own) != 0)
        return WrongUse();

    CMF_AddQueryRec(&own, 0);
    for (const uint16_t keychain : client->used) {
        // Interest may be noted before the keychain exists; such a keychain gives no records.
        const KeychainStore::Keychain *chain = client->store->Find(keychain);
        if (!chain)
            continue;
        const KeychainKey *sending = chain->Sending(CalendarNow());
        for (const auto &[id, key] : chain->keys) {
            // 'sending' points into the same map, so comparing addresses marks at most one key,
            // and none when it is null. Keychain 5 with key 2, SHA-256, sending and accepting,
            // gives the words 5, 2, 6, 1, 1: 20 bytes.
            const uint32_t words[] = {keychain, id, key.algorithm, &key == sending, key.accept.Holds(CalendarNow())};
            uint8_t record[sizeof(words)];
            for (size_t i = 0; i < std::size(words); i++)
                StoreBe32(record + 4 * i, words[i]);
            CMF_AddRec(&own, record, sizeof(record), classId);
        }
    }
    return CMF_SndRspMsg(req, own, 0, 0);
}
