// One RSVP message of every type, about one LSP from router A to its neighbour B or about the two as neighbours. Each
// is formed by the encoders of the sending instance and leaves by its one way to the wire. What no feature of the
// instance originates by itself yet is handed to the encoder as a filled record.
#pragma once
#include <cstdint>
#include <span>

class Lab;
struct LabRouter;
struct LabSender;

struct LabMessage {
    uint8_t type;
    const char *name;
    bool isFromA;                                          // otherwise B sends it
    const char *story;                                     // what it is there for
    uint32_t (*form)(LabSender &sender, uint16_t *length); // into the packet buffer of the instance
};
extern const std::span<const LabMessage> kEveryMessage;

// Sends it in the name of the router's master. 0: it is on the link; what becomes of it shows when the lab runs on.
uint32_t SendMessage(Lab &lab, const LabMessage &message);
