// The measurements of rsvp_scale. Each prints its figures and returns how many LSPs it has lost.
#pragma once
#include <cstdint>

uint32_t MeasureHold(uint32_t lspCount);
uint32_t MeasureCost(uint32_t lspCount);

void PrintFigure(const char *name, double value, int decimals = 0);
