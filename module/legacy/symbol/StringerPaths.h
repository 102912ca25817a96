#pragma once
#include "layout/BdryCurveInfo.h"
#include "sweep/StairsSweepPath.h"
#include "sweep/SweepInfoData.h"

class StairsAttributes;
class Stairs_Legacy;

// What the stringers of a sketched stairs and their lines in plans have in common.

enum class SideStringer { None = 0, Closed = 1, Open = 2 };
SideStringer getSideStringer(const StairsAttributes& type, bool left);
// Open and middle stringers carry the treads, and take their steps from the fillers.
bool hasCarriages(const StairsAttributes& type);

// None without a symbol. The stairs must outlive the record.
std::optional<SweepInfoData> createSweepInfoData(const Stairs_Legacy& stairs);

// Upstairs and flat. The id of each curve leads back to its sketch line.
Owner<StairsSweepPath> makeSweepPathFromBoundary(Owner<StairsSweepInfo> info, const Arr<BdryCurveInfo>& boundary);
