// The secrets of a scenario: the key that protects stored ones, and the keychains of a router.
#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "platform/secrets.h"
#include "platform/sim/loop.h"

class Router;

// Settings of digests, random numbers and stored secrets, for the whole process while it lives.
class Crypto
{
  public:
    // Secrets stored under a key can be opened after a restart with the same one. Without it the key is random.
    explicit Crypto(std::string_view processKey = {});
    ~Crypto();
    Crypto(const Crypto &) = delete;
    Crypto &operator=(const Crypto &) = delete;

    void Fail(bool fails = true) { isFailing = fails; } // digests and random numbers are refused
    bool IsFailing() const { return isFailing; }
    const uint8_t *Key() const { return key; } // 32 bytes

  private:
    uint8_t key[32];
    bool isFailing = false;
};

// The stored form of a secret, as configuration records carry it. Empty when it is longer than 128 characters.
std::string EncryptSecret(std::string_view plain, const char *label);

struct KeyWindow { // since 1970; from the first moment on, up to the last one without it
    Loop::Time from = Loop::Time::min();
    Loop::Time to = Loop::Time::max();
    bool Holds(Loop::Time now) const { return from <= now && now < to; }
};

struct KeychainKey {
    uint16_t id;
    uint32_t algorithm; // KEYCH_HMAC_…
    std::string secret;
    KeyWindow send;
    KeyWindow accept;

    ~KeychainKey(); // wipes the secret
};

// The keychains of one router. Which key is active follows from the clock when it is asked for.
class KeychainStore
{
  public:
    explicit KeychainStore(Router &router);
    ~KeychainStore();
    KeychainStore(const KeychainStore &) = delete;
    KeychainStore &operator=(const KeychainStore &) = delete;

    void SetKey(uint16_t keychain, KeychainKey key); // replaces the one with the same id
    void RemoveKey(uint16_t keychain, uint16_t id);
    void SetCompatible(uint16_t keychain, bool isOn); // SHA-256 digests are cut to 16 bytes

    struct Keychain {
        bool isCompatible = false;
        std::map<uint16_t, KeychainKey> keys;

        const KeychainKey *Find(uint32_t id) const;
        const KeychainKey *Sending(Loop::Time now) const; // of several, the one that began last
        uint32_t MacLength(const KeychainKey &key) const; // as it is sent
    };
    const Keychain *Find(uint32_t keychain) const;

    struct Client { // one instance of the component
        KeychainStore *store;
        std::set<uint16_t> used;
    };
    uint32_t AddClient(); // its number in the registry
    void RemoveClient(uint32_t client);

  private:
    uint32_t number; // of the router
    std::map<uint32_t, Client> clients;
    std::map<uint32_t, Keychain> keychains;
};
