/*
 * Describes how segments and multi-segment risers are stored, and repairs their numbers after
 * loading. A segment's own curve is not in its table, so a loaded segment depends on its sketch
 * line id and on the document that the load context supplies.
 */
#include "layout/MultiSegmentCurve.h"

#include "Tarvek/ADDTable.h"

// A link to the document is not stored; whoever loads the record gives the document.
template <>
struct detail::FieldTraits<ControlledDocAccess> {
  using Link = FieldTraits<ADocument*>;
  static constexpr FieldType type = Link::type;
  static void assign(ControlledDocAccess& to, const ControlledDocAccess& from) { to = from; }
  static StoredValue store(const ControlledDocAccess&) { return {}; }
  static void load(ControlledDocAccess& v, const StoredValue&, LoadContext& context) { v = context.document; }
  // The visitor works on a plain document pointer, so the link is unpacked into a local and
  // written back afterwards; without that a replaced document would be lost.
  static bool visit(ControlledDocAccess& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    ADocument* document = v.getDocument();
    const bool changed = Link::visit(document, valueClass, visitor);
    v = document;
    return changed;
  }
};

// A damaged file may give any number.
static bool isUsableNumber(int number) { return std::abs(std::int64_t{number}) <= 1073741823; }
// The range test widens to 64 bits first, because the absolute value of the smallest int does not
// fit an int.
static void checkSegmentNumberAfterLoad(SegmentCurve& segment) {
  if (!isUsableNumber(segment.m_segNumber)) segment.m_segNumber = 0;
}
static void checkRiserNumberAfterLoad(MultiSegmentCurve& riser) {
  if (!isUsableNumber(riser.m_riserNum)) riser.m_riserNum = -1;
}

RUNTIME_CLASS_IMPL(SegmentCurve, 2, makeADDEntry("m_segId", &Self::m_segId),
                   makeADDEntry("m_segNumber", &Self::m_segNumber), afterLoad(&checkSegmentNumberAfterLoad))
RUNTIME_CLASS_IMPL(MultiSegmentCurve, 2, makeADDEntry("m_segmentCurve", &Self::m_segmentCurve),
                   makeADDEntry("m_pChordCurve", &Self::m_pChordCurve), makeADDEntry("m_riserNum", &Self::m_riserNum),
                   makeADDEntry("m_cda", &Self::m_cda), afterLoad(&checkRiserNumberAfterLoad))
