// Digests, random numbers, stored secrets and keychains.
#pragma once
#include "platform/types.h"

struct evp_mac_ctx_st;
struct CMF_RSP;
struct TimerInstance;

inline constexpr uint32_t CRYPT_HMAC_MD5 = 46;

struct CRYPT_HMAC_CTX { // freed with its scope, also when no digest was taken
    evp_mac_ctx_st *ctx = nullptr;

    CRYPT_HMAC_CTX() = default;
    CRYPT_HMAC_CTX(const CRYPT_HMAC_CTX &) = delete;
    CRYPT_HMAC_CTX &operator=(const CRYPT_HMAC_CTX &) = delete;
    ~CRYPT_HMAC_CTX();
};
uint32_t CRYPT_HMAC_size(uint32_t algorithm); // 16 for HMAC-MD5, otherwise 0
uint32_t CRYPT_hmacInit(CRYPT_HMAC_CTX *ctx, uint32_t algorithm, const void *key, uint32_t len); // may be empty
uint32_t CRYPT_hmacUpdate(CRYPT_HMAC_CTX *ctx, const void *data, uint32_t len);
// Writes CRYPT_HMAC_size bytes and gives their number.
uint32_t CRYPT_hmacFinal(CRYPT_HMAC_CTX *ctx, void *out, uint32_t *len);
uint32_t CRYPT_random(void *out, uint32_t len); // leaves the buffer as it is when it fails

// What a stored secret is for. It is part of what protects it: under another label it does not open.
inline constexpr char CRYPT_LABEL_AUTH[] = "rsvp-hash-auth";   // keys of interfaces and peers
inline constexpr char CRYPT_LABEL_POLICY[] = "rsvp-policy-pw"; // policy password

// Opens a stored secret. 'in' is a field of fixed width, read up to its first NUL. An empty text is an empty secret.
// The output is always terminated, and wiped on failure: wrong form, altered, or no room.
uint32_t QOD_CRYPT_Decrypt_Sec(const char *in, uint32_t inLen, char *out, uint32_t outSize, uint32_t one,
                               const char *label);

// Keychains: keys that follow each other by the clock.
enum : uint32_t { // algorithms of their keys
    KEYCH_HMAC_MD5 = 1,
    KEYCH_HMAC_SHA1 = 2,
    KEYCH_HMAC_SHA256 = 6, // 16 bytes instead of 32 in compatibility mode
    KEYCH_HMAC_SHA256_B = 7,
};

struct KEYCH_PARAM_S {
    uint32_t pid;
    uint32_t cid;
    Handle memory;
    TimerInstance *timers;
    RSVP_LOCAL_DATA_S *local;
    uint32_t allOnes;
    uint32_t partition;
};
uint32_t KEYCH_Initialize(const KEYCH_PARAM_S *param, void **handle);
uint32_t KEYCH_DeInitialize(void *handle); // null is allowed
// These note the component's interest; the keychain need not exist yet.
uint32_t KEYCH_CreateConfig(void *handle, uint32_t vs, uint16_t keychain);
uint32_t KEYCH_UpdateConfig(void *handle, uint32_t vs, uint16_t keychain);
uint32_t KEYCH_DeleteConfig(void *handle, uint16_t keychain);

struct KEYCH_KEY_S {
    uint16_t keyId;
    uint16_t zero;
    uint32_t algorithm;
    uint32_t macLen; // as it is sent
    uint8_t rest[256];
};
static_assert(sizeof(KEYCH_KEY_S) == 268);
uint32_t KEYCH_GetActiveSendKeyIdInfo(void *handle, uint16_t keychain, KEYCH_KEY_S *key); // 1: none sends now
uint32_t KEYCH_IsAlgoCompatibleEnable(void *handle, uint16_t keychain);                   // 1 or 0

struct SEG_S {
    const void *start;
    uint32_t len;
};
struct SEG_LIST_S {
    uint32_t count;
    const SEG_S *seg;
};
struct KEYCH_REF_S {
    uint32_t keychain;
    uint32_t keyId;
    uint32_t algorithm;
    uint32_t zero;
};
// Writes exactly macLen bytes; 1 when the algorithm does not give that many.
uint32_t KEYCH_ComputeMac(void *handle, const KEYCH_REF_S *key, const SEG_LIST_S *data, void *out, uint32_t macLen,
                          uint32_t algorithm, uint32_t one, uint32_t zero);

struct KEYCH_AUTH_S {
    uint32_t keychain;
    uint32_t keyId;
    uint32_t twelve; // 12
    const void *digest;
    uint32_t len;
};
// 0 when the key accepts now and the digest over 'data' is right.
uint32_t KEYCH_ValidateAuthPacket(void *handle, const KEYCH_AUTH_S *request, const SEG_S *data, void *out12);

struct KEYCH_STATUS_S {
    uint8_t head[48];
    uint32_t count; // of the keys, at most 63
    uint8_t reserved[8];
    struct {
        uint32_t accepts; // 1 when the key accepts now
        uint32_t rest[5];
    } key[63];
    uint8_t tail[16];
};
static_assert(sizeof(KEYCH_STATUS_S) == 1588);
uint32_t KEYCH_GetKCStatus(void *handle, uint16_t keychain, KEYCH_STATUS_S *status);

uint32_t KEYCH_HandleTimeOut(void *timer, uint32_t type, void *param);
// The keychain display: creates and sends its own response; the given one stays the caller's.
uint32_t KEYCH_ReceiveMsg(void *handle, const void *req, const void *atom, CMF_RSP **rsp);
