// What the environment chooses for a run.
#pragma once
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include "platform/sim/loop.h"

inline std::string Setting(const char *name)
{
    const char *value = std::getenv(name);
    return value ? value : "";
}

inline size_t Number(const char *name, size_t otherwise)
{
    const std::string text = Setting(name);
    return text.empty() ? otherwise : std::strtoull(text.c_str(), nullptr, 10);
}

// RSVP_STORY: the file that gets the story of the run. RSVP_DEBUG: from when on it has a second of debug output.
inline std::unique_ptr<std::FILE, int (*)(std::FILE *)> StoryFile()
{
    const std::string path = Setting("RSVP_STORY");
    return {path.empty() ? nullptr : std::fopen(path.c_str(), "w"), [](std::FILE *file) { return std::fclose(file); }};
}

inline Loop::Time DebugTime()
{
    return Loop::Time(std::llround(std::strtod(Setting("RSVP_DEBUG").c_str(), nullptr) * 1e6));
}
