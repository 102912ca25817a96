/*
 * Adds the rails of a railing's symbol to plan graphics from the outlines that the symbol keeps,
 * either uncut or split at the cut mark of a stairs. For the split, an inner and an outer outline
 * are joined with the height, material and offset of their rail, and each such rail is passed on
 * with the host and the cutting parameters.
 */
#include "railing/drawing/RailingSymbolPlan.h"

#include "Lumora/GRep.h"
#include "TolvaneDB/GeomStep.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"

namespace {

// By the history of its outline.
int findRailIndex(const GeomGenerator& generator, const CurveLoop& inner, int numRails) {
  CurveHist outline, rail;
  // Two steps lead to the rail: the outline's history names a curve, and the history of that curve
  // holds the index. It is clamped, so with 3 rails a stored 5 gives 2; numRails must be at least
  // 1.
  const bool isKnown = !generator.getCurveHistForId(static_cast<int>(inner.first()->getId()), outline) &&
                       !generator.getCurveHistForId(outline.first, rail) && rail.type == RailingCurveType::rail;
  return isKnown ? std::clamp(rail.second, 0, numRails - 1) : warnAnd("Unknown curve history in Railings plan GRep", 0);
}

// The inner and the outer outline of each rail, and what the type says of it.
std::vector<PlanRail> getPlanRails(const BaseRailingSym& symbol, const BaseRailingAttr& type, ElementId belowStyle,
                                   ElementId aboveStyle, bool areFilled) {
  const auto& outlines = symbol.getGRepLoops();
  const GeomGenerator* generator = symbol.getBaseGStep();
  std::vector<PlanRail> rails;
  // Outlines come in twos, the inner one first. Of five outlines the last has no partner and is
  // left out. A type without rails is turned away here, as findRailIndex would have no valid
  // range.
  for (std::size_t i = 1; generator && type.getNumRails() > 0 && i < outlines.size(); i += 2) {
    const CurveLoop *inner = outlines[i - 1]->m_loop.get(), *outer = outlines[i]->m_loop.get();
    if (!inner || inner->isEmpty() || !outer || outer->isEmpty()) continue;
    const int index = findRailIndex(*generator, *inner, type.getNumRails());
    // The rail gets bare pointers to outlines that the symbol owns, so it must not outlive them.
    rails.push_back({{{outlines[i - 1].get(), outlines[i].get()}},
                     type.getRailHeight(index),
                     belowStyle,
                     aboveStyle,
                     type.getRailMaterialId(index),
                     areFilled ? generator : nullptr,
                     symbol.getRailingSweepPath(),
                     symbol.getRailOffset(index)});
  }
  return rails;
}

}  // namespace

void addCurvesToGRep(const BaseRailingSym& symbol, GGroup& group, std::optional<double> height, const Interval& limits,
                     ElementId style) {
  for (const auto& outline : symbol.getGRepLoops())
    if (outline->m_loop)
      StairsRailingGRepConstructionUtils::addCurveLoopToGGroup(group, *outline->m_loop, height, {style, limits, false});
}

void cutCurvesAndAddToGRep(const BaseRailingSym& symbol, GGroup* below, GGroup* above,
                           const RailingCuttingParams& params, ElementId belowStyle, ElementId aboveStyle) {
  // One of the two groups may be null, for a side that is not drawn.
  if (!below && !above) return warn("Invalid argument.");
  const BaseRailing* railing = symbol.getBaseRailing();
  if (!railing) return warn("Cannot get base railing.");
  auto host = RailingHostHelper::create(railing);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  if (!stairs) return warn("Invalid staris railing host helper!");
  if (!railing->getBaseRailingAttr()) return warn("Invalid BaseRailingAttr");
  // On old stairs or ramps the rails are filled only if the railing hides what is below it; on
  // other hosts they are filled in any case.
  const bool areFilled = !isOldStairsOrRampHost(*host) || railing->hideElementsBelow();
  for (const PlanRail& rail : getPlanRails(symbol, *railing->getBaseRailingAttr(), belowStyle, aboveStyle, areFilled))
    cutRailCurvesWithCuttingParams(*stairs, below, above, params, rail);
}
