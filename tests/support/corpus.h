// The inputs that are kept in tests/corpus/. Tests run in the source folder.
#pragma once
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <vector>

// The files of a folder there, by their paths.
inline std::map<std::string, std::vector<uint8_t>> LoadCorpus(const char *folder)
{
    std::map<std::string, std::vector<uint8_t>> inputs;
    for (const auto &entry : std::filesystem::directory_iterator(std::filesystem::path("tests/corpus") / folder)) {
        std::ifstream file(entry.path(), std::ios::binary);
        inputs[entry.path()] = {std::istreambuf_iterator<char>(file), {}};
    }
    return inputs;
}
