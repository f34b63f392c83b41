// What a switchover costs a master that has its LSPs: without a standby it can be tried on the master itself.
#pragma once
#include "lab/lab.h"

// Takes every message cache from the master, as its standby has none, and begins its own smoothing.
void LoseCaches(LabRouter &router);
// Has the instance smooth with itself, as it does in a verification of the other instances.
void VerifyInstance(LabRouter &router);
// Neither smoothing, verification nor aging is under way with anybody.
bool IsSmoothed(LabRouter &router);
