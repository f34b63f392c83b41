// For routers that several instances share: which messages are theirs, and changes of the deployment.
#pragma once
#include "lab/configure.h"
#include "lab/lab.h"

bool IsBetweenInstances(const uint8_t *msg);
void PassInterface(LabRouter &router, uint32_t ifIndex, size_t owner); // from the instance that has it now
// Returns the instance's place in the deployment: it may come back when that is configured again.
ConfigRecord LeaveForGood(LabRouter &router, const LabInstance &instance);
