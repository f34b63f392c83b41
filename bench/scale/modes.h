// The measurements of rsvp_scale. Each prints its figures and returns how many LSPs it has lost.
#pragma once
#include <algorithm>
#include <cstdint>
#include <functional>
#include <vector>

uint32_t MeasureHold(uint32_t lspCount);
uint32_t MeasureCost(uint32_t lspCount);
uint32_t MeasureSwitch(uint32_t lspCount);
uint32_t MeasureEvents(uint32_t lspCount);
uint32_t MeasureTakeover(uint32_t lspCount);
uint32_t MeasureBackup(uint32_t lspCount);
uint32_t MeasureDisplays(uint32_t lspCount);
uint32_t MeasureBadDay(uint32_t lspCount);
uint32_t MeasureDebug(uint32_t lspCount);
uint32_t MeasureVerify(uint32_t lspCount);

extern bool hasStandby; // the measured router has a protected one

void PrintFigure(const char *name, double value, int decimals = 0);

template <class Round, class Figure> double Median(std::vector<Round> rounds, Figure figure)
{
    std::ranges::sort(rounds, {}, figure);
    return std::invoke(figure, rounds[rounds.size() / 2]);
}
