#include "tests/support/print.h"

#include <algorithm>

#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "lab/lab.h"

void StartPrinting(const LabRouter &router)
{
    for (const Component *copy : {&router.first, router.standby})
        if (copy && copy->IsAlive())
            copy->Local()->frame.debugSwitch = RSVP_DBG_PKT_VERBOSE | RSVP_DBG_ERROR;
}

static std::vector<std::string> Lines(const std::string &text)
{
    std::vector<std::string> lines;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        if (end > at)
            lines.push_back(text.substr(at, end - at));
        at = end + 1;
    }
    return lines;
}

LabPrint PrintOf(const Lab &lab, const std::string &router)
{
    LabPrint print;
    for (const LogRecord &record : lab.world.log.Records()) {
        const std::vector<std::string> lines = Lines(record.text);
        if (record.router != router || record.kind != LogKind::DEBUG || lines.empty())
            continue;
        if (!lines[0].starts_with("[RSVP] <"))
            print.packets.insert(print.packets.end(), lines.begin(), lines.end());
        else if (lines[0].find("RecvPacket") == std::string::npos) // the same once more, in one line
            print.errors.push_back(lines[0].substr(lines[0].find(": ") + 2));
    }
    return print;
}

// In short

namespace
{
struct Object {
    std::string name;
    std::vector<std::string> bytes; // a line of them each
    std::vector<std::string> fields;
};
} // namespace

// Without blanks that only align it. A C-Type is left with its name, and one without a name says nothing.
static std::string FieldText(const std::string &line)
{
    std::string text;
    for (char next : line)
        if (next != ' ' || (!text.empty() && text.back() != ' '))
            text += next;
    if (text.ends_with(' '))
        text.pop_back();
    if (!text.starts_with("C-Type: "))
        return text;
    const size_t name = text.find(" - ");
    return name != std::string::npos ? text.substr(name + 3) : "";
}

// An object begins with its name and first bytes; further bytes stand behind one blank, fields behind two.
static std::vector<Object> ReadObjects(const std::vector<std::string> &lines)
{
    std::vector<Object> objects;
    for (const std::string &line : lines) {
        const bool isField = line.starts_with("  ");
        if (!line.starts_with(' '))
            objects.push_back({line.substr(0, line.find(':')), {}, {}});
        if (objects.empty())
            continue;
        const std::string text = FieldText(line.starts_with(' ') ? line : line.substr(line.find(':') + 1));
        if (!text.empty())
            (isField ? objects.back().fields : objects.back().bytes).push_back(text);
    }
    return objects;
}

static void AppendObject(std::vector<std::string> &lines, const Object &object)
{
    constexpr size_t kNameWidth = 21;
    constexpr size_t kWidth = 110;
    const bool isKnown = !object.fields.empty();
    std::string line = object.name;
    line.resize(kNameWidth, ' ');
    for (const std::string &part : isKnown ? object.fields : object.bytes) {
        if (line.size() + part.size() > kWidth) {
            lines.push_back(line.substr(0, line.size() - 1));
            line.assign(kNameWidth, ' ');
        }
        line += part + (isKnown && !part.ends_with(':') ? ", " : " ");
    }
    lines.push_back(line.substr(0, line.find_last_not_of(", ") + 1));
}

std::vector<std::string> ObjectsOf(const LabPrint &print)
{
    std::vector<std::string> lines;
    for (const Object &object : ReadObjects(print.packets))
        if (object.name != "TYPE" && object.name != "IP Header" && object.name != "RSVP Header")
            AppendObject(lines, object);
    return lines;
}
