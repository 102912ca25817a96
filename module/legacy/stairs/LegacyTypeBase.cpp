/*
 * Gives the older stair and ramp types their shared handling of parameters, fonts and references.
 * Reads and writes of the two parameters about text are diverted to the line-and-text attributes;
 * the rest go to the store of the base class. Referenced elements are announced as parents for
 * deletion and copying, and their ids are cleared once those elements die.
 */
#include "legacy/stairs/LegacyTypeBase.h"

#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/PartitionHelper.h"
#include "TolvaneDB/PasteHelper.h"

namespace {

class LegacyTypePartitionHelper : public PartitionHelper {
 public:
  using PartitionHelper::PartitionHelper;
  bool mayHaveSubordinates() const override { return true; }
};

// Font and line style of a pasted type become those of the type that stands in for it.
class LegacyTypePasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  ElementId getMatchingOwnedElement(ElementId owned, const Element& other) const override {
    const auto& type = static_cast<const LegacyTypeBase&>(*getElement());
    // An invalid id means that there is no counterpart. The cast of the other element below relies
    // on this comparison of classes.
    if (other.getRuntimeClass_() != type.getRuntimeClass_() || !owned.isValid()) return invalidElementId;
    const auto& standIn = static_cast<const LegacyTypeBase&>(other);
    if (owned == type.getLineStyleId()) return standIn.getLineStyleId();
    return owned == type.getFontId() ? standIn.getFontId() : invalidElementId;
  }
};

}  // namespace

// -- Parameters

bool LegacyTypeBase::holds(ElementId id, const ParameterValue& value) const {
  // An absent parameter counts as not held, so write() enters it even when the value equals the
  // default that read() would give.
  const Owner<ParameterValue> held = getParameterValue(id);
  if (!held) return false;
  return held->isDouble() && value.isDouble() ? std::abs(held->asDouble() - value.asDouble()) <= almostZero
                                              : held->isEqual(value);
}

ElementId LegacyTypeBase::asParameterOfFont(ElementId id) const {
  // The invalid id doubles as the answer "not about texts", on which both overrides below branch.
  const LinkedParameters& linked = getLinkedParameters();
  if (id == ElementId(linked.textFont)) return LineAndTextAttr::fontParameter;
  return id == ElementId(linked.textSize) ? LineAndTextAttr::sizeParameter : invalidElementId;
}

Owner<ParameterValue> LegacyTypeBase::getParameterValueImpl(ElementId id) const {
  const ElementId ofFont = asParameterOfFont(id);
  return ofFont == invalidElementId ? TypeWithProperties::getParameterValueImpl(id)
                                    : m_pLineAndTextAttr->getParameterValue(getDocAccess(), ofFont);
}

Err LegacyTypeBase::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const ElementId ofFont = asParameterOfFont(id);
  // An error from the font is not returned: the base class then gets the value and decides the
  // result.
  if (ofFont == invalidElementId || m_pLineAndTextAttr->setParameterValue(getDocAccess(), ofFont, value))
    return TypeWithProperties::setParameterValueImpl(id, value);
  // A value that the font took has bypassed the base class, so the element and the parameter's
  // atom have to be marked here.
  preTouchElement();
  markAtomTouched(AtomKind::parameter, id);
  return ErrCode::ok;
}

// -- In the document

void LegacyTypeBase::postDocAdd() {
  preTouchElement();
  m_pLineAndTextAttr->setupStyles(*this);
  TypeWithProperties::postDocAdd();
}

PartitionHelper* LegacyTypeBase::getPartitionHelper() { return keepHelper<LegacyTypePartitionHelper>(); }
PasteHelper* LegacyTypeBase::getPasteHelper() { return keepHelper<LegacyTypePasteHelper>(); }

void LegacyTypeBase::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                        ElementIdSet* weak) const {
  // References and line style are strong parents for a copy but weak ones otherwise; the font is
  // strong in both cases. Either set may be null and is then skipped.
  if (ElementIdSet* parents = args.getForCopy() ? strong : weak) {
    for (std::int64_t parameter : getLinkedParameters().references)
      if (const auto id = read<ElementId>(parameter); id.isValid()) parents->insert(id);
    if (getLineStyleId().isValid()) parents->insert(getLineStyleId());
  }
  if (strong && getFontId().isValid()) strong->insert(getFontId());
  TypeWithProperties::addDeletionParents(args, strong, sets, weak);
}

void LegacyTypeBase::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                       ADocument* document) {
  // Clears the ids that were entered as weak parents. The font is left out because it is a strong
  // parent.
  for (std::int64_t parameter : getLinkedParameters().references)
    if (const auto id = read<ElementId>(parameter); id.isValid() && isDeleted(id)) write(parameter, invalidElementId);
  if (getLineStyleId().isValid() && isDeleted(getLineStyleId())) {
    preTouchElement();
    m_pLineAndTextAttr->setLineStyleId(invalidElementId);
  }
  TypeWithProperties::updateForDeletion(args, isDeleted, document);
}
