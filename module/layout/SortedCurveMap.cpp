/*
 * Stores and finds the curves of a chain by segment. A segment's record leads either to a curve in
 * the chain's own array or to a sketch line in the document, and the own curve goes first. Copy
 * assignment rewrites records and curves together, because the indexes in the records are valid
 * just for the array beside them.
 */
#include "layout/SortedCurveMap.h"

#include "Tarvek/ADDTable.h"
#include "frame/Warn.h"
#include "layout/SketchCurves.h"

RUNTIME_CLASS_IMPL(CurveData, 1, makeADDEntry("m_id64", &Self::m_id64), makeADDEntry("m_curveIdx", &Self::m_curveIdx),
                   makeADDEntry("m_auxIdx", &Self::m_auxIdx),
                   // Before ids had 64 bits.
                   RetiredField{"m_id", [](void* object, const StoredValue& id, LoadContext&) {
                                  // The old id goes into the same field as the new one, so later
                                  // code meets a single form.
                                  static_cast<Self*>(object)->m_id64 = id.whole();
                                }})
RUNTIME_CLASS_IMPL(CurveArrayWrapper, 0, makeADDEntry("o_curves", &Self::o_curves, Slots::MayBeEmpty))
RUNTIME_CLASS_IMPL(SortedCurveMap, 0, makeADDEntry("m_impl", &Self::m_impl),
                   makeADDEntry("m_curveFactory", &Self::m_curveFactory))

const GCurve* CurveData::getCurve(const ControlledDocAccess* doc, const CurveArrayWrapper* curves) const {
  // An index of -1 and a slot whose curve was taken out both give null here, which leads on to the
  // sketch line.
  if (const GCurve* own = curves ? curves->getCurveByIdx(m_curveIdx) : nullptr) return own;
  return getSketchGeomCurve(doc, ElementId(m_id64));
}

bool CurveData::followCopiedLine(const crs::Map<ElementId, ElementId>& newIds) {
  const ElementId* copy = newIds.lookup(ElementId(m_id64));
  // Without a copy in the map, the old id stays.
  if (copy) m_id64 = copy->asInteger64();
  return copy;
}

int CurveArrayWrapper::acquireCurve(Owner<GCurve> curve) {
  o_curves.append(std::move(curve));
  return o_curves.count() - 1;
}

void CurveArrayWrapper::acquireCurveInsteadOf(int index, Owner<GCurve> curve) {
  // The index must exist already; unlike the getters, this does not test it.
  o_curves[static_cast<std::size_t>(index)].acquire(curve.relinquish());
}

const GCurve* CurveArrayWrapper::getCurveByIdx(int index) const {
  return o_curves.isValidIndex(index) ? o_curves[static_cast<std::size_t>(index)].get() : nullptr;
}

GCurve* CurveArrayWrapper::getCurveByIdx(int index) {
  return o_curves.isValidIndex(index) ? o_curves[static_cast<std::size_t>(index)].get() : nullptr;
}

Owner<GCurve> CurveArrayWrapper::relinquishCurveByIdx(int index) {
  return o_curves.isValidIndex(index) ? std::move(o_curves[static_cast<std::size_t>(index)]) : Owner<GCurve>();
}

SortedCurveMap& SortedCurveMap::operator=(const SortedCurveMap& other) {
  if (this == &other) return *this;
  // Existing entries are overwritten in place and keep their keys. With two entries here and three
  // in the source, the third gets key size(), which is 2, the next number as long as keys run from
  // 0 without gaps.
  auto at = m_impl.begin();
  int position = 0;
  for (const auto& [segment, source] : other.m_impl) {
    // A segment that rests on a sketch line has no curve here, but it still uses up a slot, so
    // that position and curve index stay equal.
    auto curve = CopyingOwner<GCurve>::copyOf(other.m_curveFactory.getCurveByIdx(source.curveIdx()));
    if (position < m_curveFactory.size())
      m_curveFactory.acquireCurveInsteadOf(position, std::move(curve));
    else
      m_curveFactory.acquireCurve(std::move(curve));
    const CurveData data(source.curveElemId(), position++, source.auxIdx());
    if (at != m_impl.end())
      (at++)->second = data;
    else
      m_impl[size()] = data;
  }
  // Drops what is left when the source has fewer segments.
  m_impl.erase(at, m_impl.end());
  return *this;
}

const CurveData& SortedCurveMap::operator[](int segment) const {
  // Static because a reference to it is returned; its id and indexes are all -1.
  static const CurveData none;
  if (const CurveData* data = getCurveData(segment)) return *data;
  warn("You are trying to access a non-exsiting segment.");
  return none;
}

void SortedCurveMap::swap(SortedCurveMap& other) {
  m_impl.swap(other.m_impl);
  m_curveFactory.swap(other.m_curveFactory);
}
