#include "lab/each_message.h"

#include <cstdio>

#include "lab/lab.h"
#include "lab/packet_text.h"
#include "platform/host.h"
#include "platform/sim/registry.h"

bool EachMessage::Next()
{
    if (chosen != 0 && seen < chosen)
        return false;
    chosen += chosen == 0 ? 1 : step;
    seen = 0;
    isCounting = true;
    text = "no message";
    return true;
}

bool EachMessage::IsIt()
{
    return isCounting && ++seen == chosen;
}

static std::string TextOf(const uint8_t *msg)
{
    const auto *receiver = Registry::Find<Component>(IdKind::Cid, DMS_MsgRecvCidGet(msg));
    char words[64];
    std::snprintf(words, sizeof(words), ": 0x%02X%02X, type %u", DMS_ZIB_MSG_GET_INTF(msg),
                  DMS_ZIB_MSG_GET_SUB_INTF(msg), DMS_MsgLenGet(msg) > 3 ? msg[3] : 0U);
    return (receiver ? receiver->Home().Name() : "nobody") + words;
}

void EachMessage::Break(Lab &lab, std::function<void()> act, Test isMeant)
{
    lab.world.loop.Tap([this, act = std::move(act), isMeant = std::move(isMeant)](const uint8_t *msg) {
        if (DMS_MsgRecvIidGet(msg) != DMS_IID_ORDINARY || (isMeant && !isMeant(msg)) || !IsIt())
            return true;
        text = "message " + std::to_string(chosen) + ", " + TextOf(msg);
        if (act)
            act();
        return act != nullptr;
    });
}

void EachMessage::Lose(Lab &lab, Test isMeant)
{
    Break(lab, nullptr, std::move(isMeant));
}

void EachMessage::BreakAtPacket(Lab &lab, std::function<void()> act)
{
    for (const auto &link : lab.world.network.Links())
        link->OnPacket([this, act](const PacketEvent &event) {
            if (!IsIt())
                return kPass;
            text = "packet " + std::to_string(chosen) + ", " + event.from.node->name + " > " + event.to.node->name +
                   "  " + PacketText(event.bytes);
            if (act)
                act();
            return act ? kPass : kDrop;
        });
}

void EachMessage::LosePacket(Lab &lab)
{
    BreakAtPacket(lab, nullptr);
}

void EachMessage::BreakAfterStep(Component &component, std::function<void()> act)
{
    component.aroundDispatch = [this, act = std::move(act)](const std::function<void()> &dispatch) {
        dispatch();
        if (!IsIt())
            return;
        text = "step " + std::to_string(chosen);
        act();
    };
}
