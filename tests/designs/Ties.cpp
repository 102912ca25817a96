#include "designs/Ties.h"

#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView3d.h"
#include "curves/DrawnCurves.h"
#include "designs/OpenBends.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsElement.h"

Ties::Ties(const ADocument& document, const Trf& place, double moved) : m_place(place), m_moved(moved) {
  const DBView3d view(const_cast<ADocument*>(&document));  // which it does not change
  for (const auto& [id, element] : document.elements())
    if (as<StairsElement>(element.get()) || as<Stairs_Legacy>(element.get()))
      std::ranges::move(collectShownBodies(view, *element), std::back_inserter(m_bodies));
  for (const ShownBody& body : m_bodies) m_treads.add(body);
  Trf toFrame = place;
  toFrame.invert();
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    addTightSegments(*railing);
    for (const Owner<GCurve>& curve : findOpenBends(*railing, moved)) {
      const Outline box = curve->computeOwnOutline(toFrame);
      m_openBends.emplace_back(atHeight(box.getMin(), 0), atHeight(box.getMax(), 0));
    }
  }
}

// The pattern begins anew on each segment, which may be a hair shorter than whole patterns are.
void Ties::addTightSegments(const BaseRailing& railing) {
  const BaseRailingSym& symbol = *railing.getBaseRailingSym();
  if (!symbol.getRailingSweepPath()) return;
  Owner<RailingSweepPath> path = RailingSweepPath::createAsCopyForBaseRailing(&symbol, *symbol.getRailingSweepPath());
  path->offsetSegments(symbol.getBalusterOffset());
  const double pattern = railing.getBaseRailingAttr()->getBalusterPatternCopy(&symbol)->getTotalPatternLength();
  for (const Owner<RailingSweepSegment>& segment : path->getSegments())
    if (const GCurve& curve = *segment->getFlatCurve();
        std::abs(std::remainder(curve.approxLength() + vertexTolerance, pattern)) < m_moved)
      m_tightSegments.append(curve.copy());
}

bool Ties::isStep(const XYZ& foot) const {
  constexpr double hidden = 0.01;  // of a foot in its tread
  return m_treads.findNearest(foot, m_moved + drawingTolerance, foot.z - hidden, foot.z + hidden).has_value();
}

bool Ties::areOfFoot(const Outline& baluster, const Outline& other) const {
  const XYZ middle = (baluster.getMin() + baluster.getMax()) / 2;
  return isStep(m_place.transformPoint(atHeight(middle, baluster.getMin().z))) &&
         isStep(m_place.transformPoint(atHeight(middle, other.getMin().z)));
}

bool Ties::isOfNumber(const Outline& baluster) const {
  const XYZ middle = m_place.transformPoint((baluster.getMin() + baluster.getMax()) / 2);
  return std::ranges::any_of(m_tightSegments, [&](const Owner<GCurve>& curve) {
    return curve->closestPoint(atHeight(middle, curve->getEnd(0).z), false).distance < m_moved + vertexTolerance;
  });
}

bool Ties::isOfBend(const Outline& part) const {
  constexpr double aside = 0.25;  // of its sketch
  const Outline plan(atHeight(part.getMin(), 0), atHeight(part.getMax(), 0));
  return std::ranges::any_of(m_openBends, [&](const Outline& curve) { return curve.intersects(plan, aside); });
}
