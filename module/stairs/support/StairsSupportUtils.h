#pragma once
#include "Tarvek/DebugLog.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/DocAccess.h"
#include "sweep/SupportPathJunctions.h"
#include "sweep/SweepInfoData.h"

class GenericCandidate;
class GeomRef;
struct JoinedSupport;
class StairsRun;
class StairsRunAndLanding;
class StairsSupport;
class StairsSupportType;

namespace DebugModes {
extern DebugMode Stairs_DumpSupportRegenInfo;
}

// For the sweep of a support: with the type of the given support, else the one that the stairs type names for the side
// (0 left, 1 right, else between them). Without a type the section is empty; none without a stairs type.
std::optional<SweepInfoData> createSweepInfoData(const StairsRunAndLanding& component, int side,
                                                 const StairsSupport* support = nullptr);

namespace StairsSupportUtils {
ElementId getSupportStyleId(const Element& element);

// -- Heights, in feet
// From the curve of the host up to the top of a support of that slope.
double computeSupportPathHeightShift(const StairsRunAndLanding& host, const StairsSupportType& type, double slopeAngle);
double computeSupportPathHeightShift(const StairsSupport& support, double slopeAngle);
// By which a stringer beside the treads, so deep under its top, must lie lower to reach the undersides of all. Where it
// cannot hold them all, it misses the ones below as far as those above.
double computeDropToTreads(const StairsRun& run, const GLine& top, double depth);
// By which the section of a carriage must be deeper on a run with uneven treads, so that half its structural depth
// stays whole under the steps.
double computeDepthLackingUnderSteps(const StairsSupport& support);
// Makes a landing's carriage wider or deeper than its type says where it would miss those of the runs below.
void enlargeToMeetRunsBehindRisers(const StairsSupport& support, const std::array<JoinedSupport, 2>& neighbours,
                                   ProfileBounds& body);
// Of the top of the support that the stairs type puts on a support path curve of a side.
std::optional<double> computeHostRefCurveEndSupportHeight(const StairsRunAndLanding& component, int tag, int end);
// None after an error; without a choice of the user the default.
std::optional<StringerCurveOverride> getSupportPathCrvOverride(const StairsRunAndLanding& component, int tag);
// Gives each line and helix these heights at its ends; ids stay.
Err setSupportPathHeights(CurveLoop& path, double start, double end);

// Where the support runs beside the curve of its host. A positive offset takes a stringer away from the treads, and a
// carriage further under them. None where that would pass the centre of a bend.
Owner<GCurve> copyHostCurveAside(const StairsSupport& support);
// The same for another curve of that side.
Owner<GCurve> copyHostCurveAside(const StairsSupport& support, int tag);

bool areSupportsOnDifferentRuns(const StairsSupport& a, const StairsSupport& b);

// Offers, as one candidate for a pick, all support path curves of the joined components, or of the picked one alone,
// that are connected in plan with the picked curve. Nothing when there is no other.
void findCandidatesChainByGeomRef(const ControlledDocAccess& access, const GeomRef& picked, ElementId stairsId,
                                  OwnerArr<GenericCandidate>* candidates, bool thisComponentOnly);

// Into the journal, while the switch is on.
template <class... Values>
void traceSupport(const char* format, const Values&... values) {
  if (DebugModes::Stairs_DumpSupportRegenInfo.isOn()) FYI::fyiComment(AString::format(format, values...));
}
}  // namespace StairsSupportUtils
