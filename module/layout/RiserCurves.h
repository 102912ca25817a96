#pragma once
#include "Lumora/GCurve.h"
#include "layout/IntStairInfo.h"

class ControlledDocAccess;

// On the riser's curve or on one of its segments, within 1e-9.
bool isPointOnRiserCurve(const ControlledDocAccess& access, const XYZ& point, const IntStairInfo& riser);

// The middle of a riser that is given by the curves of its segments: where the normal of its chord meets it first. The
// normal is unit(chord x direction). Without segments the outputs stay.
void getRiserMidPoint(const std::vector<const GCurve*>& segments, const XYZ& direction, XYZ& middle,
                      XYZ* normal = nullptr);

// Whether the longest riser has room for that many supports of one width beside each other.
bool haveRoomSideBySide(const ControlledDocAccess& access, const IntStairInfo::RiserSet& risers, int count,
                        double width);

namespace StairsRailingGRepConstructionUtils {

// From the riser's start to its end, over all segments; null for a riser without curves.
Owner<GLine> makeRiserChordLine(const ControlledDocAccess& access, const IntStairInfo* riser);

}  // namespace StairsRailingGRepConstructionUtils
