// What a switchover costs a master that has its LSPs: without a standby it can be tried on the master itself.
#pragma once
#include "lab/lab.h"

// Takes every message cache from the master, as its standby has none, and begins its own smoothing.
void LoseCaches(LabRouter &router);
// Has the instance smooth with itself and ask all others for what they have sent it.
void VerifyInstance(LabRouter &router, size_t instance = 0);
// Neither smoothing, verification nor aging is under way with anybody.
bool IsSmoothed(LabRouter &router);
