// Displays of diagnosis: why LSPs went down, how the peers are, what the instance holds.
#include "lab/operator.h"

constinit const std::span<const OperatorDisplay> kDiagnosisDisplays{};
