// The instance's own data of settings from the configuration framework.
#pragma once
#include "include/rsvp_fwd.h"

// Rates of the session CAR or the micro-isolation CAR.
struct RSVP_CAR_DEFAULT_S {
    uint32_t cir;
    uint32_t cbs;
    uint32_t pir;
    uint32_t pbs;
    uint16_t packetLen;
};

enum : uint8_t { // diagnosis switches
    RSVP_ORLU_OFF = 0,
    RSVP_ORLU_ON = 1,
    RSVP_ORLU_FOLLOW = 2, // the application follows the global switch
};

enum : uint8_t {
    RSVP_CAP_SREFRESH = 0x01,  // summary refresh
    RSVP_CAP_RELIABLE = 0x02,  // reliable delivery
    RSVP_CAP_CRC_CLASS = 0x04, // CRC-compatible class numbers
};

struct RSVP_LOCAL_CONFIG_S {
    uint32_t isRsvpEnabled;  // 0: no new LSP is accepted
    uint8_t CapFlag;         // RSVP_CAP_ bits
    uint32_t P2mpTeState;    // 1 enabled
    uint32_t P2mpTeJobFlag;  // on the slave 2: the job that tears all P2MP LSPs is owed
    uint32_t sendDownReason; // 1: PathErr and ResvTear carry the down reason
    uint8_t pathSelection;

    // DS-TE
    uint32_t isDsteEnabled;
    uint32_t bcModel; // bandwidth-constraint model 1 to 3, 0 none
    uint32_t previousBcModel;
    uint8_t teClassMap[8]; // by class type; bit p: priority p is configured

    uint32_t lspThresUpper; // percent of the LSP limit at which the alarm is raised
    uint32_t lspThresLower; // and cleared
    RSVP_CAR_DEFAULT_S sessionCar;
    RSVP_CAR_DEFAULT_S microCar;
    uint8_t microCarCap;      // 1 on
    uint8_t orluGlobalSwitch; // RSVP_ORLU_OFF or _ON
    uint8_t orluAppSwitch;
    uint8_t orluHealthSwitch;
};
