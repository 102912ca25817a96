#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBView.h"
#include "Velkin/Sketch.h"
#include "railing/element/BaseRailing.h"
#include "railing/sketch/RailingCurveData.h"

// Where the path of a railing begins. Joints of the curves do not count here, only ends that coincide.

namespace {

struct SketchCurveEnds {
  ElementId id;
  std::array<XYZ, 2> points;

  // The first end that lies there; -1 for none.
  int findEndAt(const XYZ& point) const {
    return vecAlmostEqual(points[0], point) ? 0 : vecAlmostEqual(points[1], point) ? 1 : -1;
  }
};

Arr<ElementId> getCurveIdsOfSketch(const BaseRailing& railing) {
  const Sketch* sketch = railing.getSketch();
  return sketch ? sketch->getAllElements() : Arr<ElementId>();
}

Arr<SketchCurveEnds> getEndsOfBoundCurves(const BaseRailing& railing, const Arr<ElementId>& ids) {
  Arr<SketchCurveEnds> ends;
  for (ElementId id : ids) {
    const auto* element = railing.getOther<CurveElem>(id);
    if (const GCurve* curve = element ? element->getGeomCurve() : nullptr; curve && curve->isBound())
      ends.append({id, curve->getEnds()});
  }
  return ends;
}

// Grows at both ends; its first curve gives the direction.
class GrowingChain {
 public:
  explicit GrowingChain(const SketchCurveEnds& seed) : m_ends(seed.points), m_links{{{seed.id}, {seed.id}}} {
    m_points.assign(m_ends.begin(), m_ends.end());
  }

  bool isClosed() const { return vecAlmostEqual(m_ends[0], m_ends[1]); }
  bool touches(const SketchCurveEnds& curve) const {
    return std::ranges::any_of(m_points, [&](const XYZ& point) { return curve.findEndAt(point) >= 0; });
  }
  bool attach(const SketchCurveEnds& curve) {
    for (int side : {0, 1}) {
      const int end = curve.findEndAt(m_ends[side]);
      if (end < 0) continue;
      m_links[side] = {curve.id, end == side};
      m_ends[side] = curve.points[1 - end];
      m_points.append(m_ends[side]);
      return true;
    }
    return false;
  }
  FirstLastCurves getFirstAndLast() const {
    Outline box;
    for (const XYZ& point : m_points) box.grow(point);
    return {m_links[0], m_links[1], (box.getMin() + box.getMax()) / 2};
  }

 private:
  std::array<XYZ, 2> m_ends;
  std::array<DirectedCurveElem, 2> m_links;
  Arr<XYZ> m_points;
};

}  // namespace

DirectedCurveElem BaseRailing::getSketchBegining() const {
  for (ElementId id : getCurveIdsOfSketch(*this)) {
    const auto* element = getOther<CurveElem>(id);
    const auto* data = element ? as<RailingSketchCurveData>(element->getUserData()) : nullptr;
    if (data && data->getSketchBegining() != SketchBegining::SB_NULL)
      return {id, data->getSketchBegining() == SketchBegining::SB_END};
  }
  return {};
}

void BaseRailing::setSketchBegining(const DirectedCurveElem& beginning) {
  const Arr<ElementId> ids = getCurveIdsOfSketch(*this);
  for (ElementId id : ids) {
    auto* element = getOther<CurveElem>(id);
    if (!element) continue;
    if (!as<RailingSketchCurveData>(element->getUserData())) {
      if (id != beginning.id) continue;
      element->setUserData(makeOwner<RailingSketchCurveData>());
    }
    as<RailingSketchCurveData>(element->getUserDataForWrite())
        ->setSketchBegining(id != beginning.id   ? SketchBegining::SB_NULL
                            : beginning.reversed ? SketchBegining::SB_END
                                                 : SketchBegining::SB_BEGIN);
  }
  if (!ids.empty()) getSketch()->markAtomTouched(AtomKind::sketch);
}

std::optional<FirstLastCurves> BaseRailing::calculateFirstLastCurveElems() const {
  const Arr<ElementId> ids = getCurveIdsOfSketch(*this);
  Arr<SketchCurveEnds> pending = getEndsOfBoundCurves(*this, ids);
  if (pending.empty()) return {};
  GrowingChain chain(pending.front());
  pending.removeAt(0);
  while (
      std::erase_if(pending, [&](const SketchCurveEnds& curve) { return !chain.isClosed() && chain.attach(curve); })) {
  }

  FirstLastCurves curves = chain.getFirstAndLast();
  if (chain.isClosed()) {
    if (std::ranges::any_of(pending, [&](const SketchCurveEnds& curve) { return chain.touches(curve); })) return {};
    updateFirstLastCurvesByOldBegining(ids, curves);
  } else if (const DirectedCurveElem stored = getSketchBegining();
             stored == DirectedCurveElem{curves.last.id, !curves.last.reversed}) {
    curves.last = {curves.first.id, !curves.first.reversed};
    curves.first = stored;
  }
  return curves;
}

bool BaseRailing::updateFirstLastCurvesByOldBegining(const Arr<ElementId>& curveElemIds,
                                                     FirstLastCurves& firstLastCurves) const {
  const DirectedCurveElem stored = getSketchBegining();
  const Arr<SketchCurveEnds> first = getEndsOfBoundCurves(*this, {stored.id});
  if (first.empty() || stored == firstLastCurves.first) return false;
  for (const SketchCurveEnds& curve : getEndsOfBoundCurves(*this, curveElemIds)) {
    const int end = curve.findEndAt(first.front().points[stored.reversed]);
    if (curve.id == stored.id || end < 0) continue;
    firstLastCurves.first = stored;
    firstLastCurves.last = {curve.id, end == 0};
    return true;
  }
  return false;
}

// A curve that is tied to its stairs, as while the sketch of a registered railing is edited, would lose the tie.
std::optional<DirectedCurveElem> BaseRailing::findNewSketchBegining() const {
  const auto curves = is9XRailing() ? calculateFirstLastCurveElems() : std::nullopt;
  if (!curves || curves->first == getSketchBegining() || getParentTagForCurveElem(curves->first.id) != -1) return {};
  return curves->first;
}

void BaseRailing::updateSketchControlsData() {
  if (const auto beginning = findNewSketchBegining()) setSketchBegining(*beginning);
}
