#include "railing/drawing/RailingSymbolPlan.h"

#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/GeomStep.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/drawing/RailCutting.h"
#include "railing/drawing/RailPlanFaces.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/drawing/RailingCuttingParams.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/drawing/StairsGRepUtils.h"

namespace {

// The inner and the outer outline of one rail, and what the type says of it.
std::vector<PlanRail> getPlanRails(const BaseRailingSym& symbol, const BaseRailingAttr& type, ElementId belowStyle,
                                   ElementId aboveStyle) {
  const auto& outlines = symbol.getGRepLoops();
  std::vector<PlanRail> rails;
  for (std::size_t i = 1; i < outlines.size(); i += 2) {
    if (!outlines[i]->m_loop || outlines[i]->m_loop->isEmpty() || !outlines[i - 1]->m_loop) continue;
    const int index = std::min(static_cast<int>(rails.size()), type.getNumRails() - 1);
    rails.push_back({{{outlines[i - 1].get(), outlines[i].get()}},
                     index < 0 ? 0 : type.getRailHeight(index),
                     belowStyle,
                     aboveStyle,
                     index < 0 ? invalidElementId : type.getRailMaterialId(index)});
  }
  return rails;
}

// By the id of the rail's own curve: its inner and outer outline, or what is drawn of them in one style. At a corner
// the mark may cut only one of them.
using RailOutlines = std::map<int, std::array<const GCurve*, 2>>;

RailOutlines collectOutlines(const GeomGenerator& generator, const GGroup& group, ElementId style) {
  RailOutlines outlines;
  const auto note = [&](const GNode* node, int wholeId) {
    const auto* curve = as<GCurve>(node);
    CurveHist history;
    if (!curve || curve->getGStyleId() != style || wholeId < 0) return;
    if (generator.getCurveHistForId(wholeId, history)) return warn("Unknown curve history in Railings plan GRep");
    if (history.type != RailingCurveType::outline) return;
    if (history.second != 0 && history.second != 1)
      return warn("Unknown subtag in curve history in Railings plan GRep");
    outlines[history.first][history.second] = curve;
  };
  for (int i = 0; i < group.numSubNodes(); ++i) {
    const GNode* node = group.getSubNode(i);
    if (const auto* curve = as<GCurve>(node)) note(curve, static_cast<int>(curve->getId()));
    for (int k = 0; as<GGroup>(node) && k < node->numSubNodes(); ++k) note(node->getSubNode(k), -2 - node->getTag());
  }
  return outlines;
}

// Fills each rail between those outlines in the group that have the style, and closes it where it ends on a cut line.
void addFacesToImitateRails(const BaseRailingSym& symbol, GGroup& group, const StairsCutParts& parts, ElementId style) {
  const GeomGenerator* generator = symbol.getBaseGStep();
  const BaseRailingAttr* type = symbol.getBaseRailing() ? symbol.getBaseRailing()->getBaseRailingAttr() : nullptr;
  if (!generator || !type) return;
  auto faces = makeOwner<Geometry>();
  faces->setGStyleId(style);  // so they are hidden with the outlines
  for (const auto& [railCurveId, outlines] : collectOutlines(*generator, group, style)) {
    const auto [inner, outer] = outlines;
    CurveHist history;
    if (!inner || !outer) continue;
    if (generator->getCurveHistForId(railCurveId, history)) {
      warn("Unknown curve history in Railings plan GRep");
      continue;
    }
    const bool isOfType =
        history.type == RailingCurveType::rail && history.second >= 0 && history.second < type->getNumRails();
    StairsGRepUtils::addFaceBetweenCurves(*faces, *inner, *outer,
                                          isOfType ? type->getRailMaterialId(history.second) : invalidElementId);
    for (const int end : {0, 1})
      StairsGRepUtils::addRailCutLineSegments(group, inner->getEnd(end), outer->getEnd(end), parts, style);
  }
  group.attachSubNode(std::move(faces));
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
  if (!below && !above) return warn("Invalid argument.");
  const BaseRailing* railing = symbol.getBaseRailing();
  if (!railing) return warn("Cannot get base railing.");
  auto host = RailingHostHelper::create(railing);
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  if (!stairs) return warn("Invalid staris railing host helper!");
  if (!railing->getBaseRailingAttr()) return warn("Invalid BaseRailingAttr");
  for (const PlanRail& rail : getPlanRails(symbol, *railing->getBaseRailingAttr(), belowStyle, aboveStyle))
    cutRailCurvesWithCuttingParams(*stairs, below, above, params, rail);
  if (isOldStairsOrRampHost(*host) && !railing->hideElementsBelow()) return;

  const StairsCutParts none;
  for (GGroup* side : {below, above})
    if (side) addFacesToImitateRails(symbol, *side, params.bottom ? params.bottom->cutLoops : none, belowStyle);
}
