#pragma once
#include <optional>

#include "Tarvek/Arr.h"
#include "Tarvek/Trf.h"

class ContinuousRail;
class HandRailType;

// By the positions of a rail's supports. One that would stand where the one before it does has none.
using RailSupportTransforms = Arr<std::optional<Trf>>;

// As the type lays them out; one with an override stands where that says. Empty when the path cannot be divided.
RailSupportTransforms computeRailSupportTransforms(const ContinuousRail& rail, const HandRailType& type,
                                                   bool withOverrides);
