/*
 * Registers the fields with which SegmentCurve and MultiSegmentCurve are stored, and adapts how
 * two kinds of them load. Access to the document is filled from the load context, and two whole
 * numbers pass a range check with a fallback of their own.
 */
#include "legacy/MultiSegmentCurve.h"

#include "Tarvek/ADDTable.h"

// A link to the document is not stored; whoever loads the record gives the document.
template <>
struct detail::FieldTraits<ControlledDocAccess> {
  using Link = FieldTraits<ADocument*>;
  static constexpr FieldType type = Link::type;
  static void assign(ControlledDocAccess& to, const ControlledDocAccess& from) { to = from; }
  static StoredValue store(const ControlledDocAccess&) { return {}; }
  static void load(ControlledDocAccess& v, const StoredValue&, LoadContext& context) { v = context.document; }
  static bool visit(ControlledDocAccess& v, const ARuntimeClass* valueClass, const ValueVisitor& visitor) {
    // The visitor works on a plain pointer, so what it leaves there has to be written back.
    ADocument* document = v.getDocument();
    const bool changed = Link::visit(document, valueClass, visitor);
    v = document;
    return changed;
  }
};

namespace {

// A number that a damaged file gives beyond the limit is replaced after loading.
template <int replacement>
ADDEntry withNumberCheck(ADDEntry entry) {
  // Static because the entry keeps a pointer to it. There is one for each replacement, copied from
  // the first entry that comes with it.
  static FieldOperations checked = *entry.operations;
  checked.load = [](void* field, const StoredValue& value, LoadContext&) {
    constexpr std::int64_t limit = 1073741823;
    // Compared in 64 bits, before narrowing could change it: 1073741824 becomes 0 in m_segNumber
    // and -1 in m_riserNum, while 1073741823 stays.
    const std::int64_t number = value.whole();
    *static_cast<int*>(field) = number < -limit || number > limit ? replacement : static_cast<int>(number);
  };
  entry.operations = &checked;
  return entry;
}

}  // namespace

RUNTIME_CLASS_IMPL(SegmentCurve, 2, makeADDEntry("m_segId", &Self::m_segId),
                   withNumberCheck<0>(makeADDEntry("m_segNumber", &Self::m_segNumber)))
RUNTIME_CLASS_IMPL(MultiSegmentCurve, 2, makeADDEntry("m_segmentCurve", &Self::m_segmentCurve),
                   makeADDEntry("m_pChordCurve", &Self::m_pChordCurve),
                   withNumberCheck<-1>(makeADDEntry("m_riserNum", &Self::m_riserNum)),
                   makeADDEntry("m_cda", &Self::m_cda))
