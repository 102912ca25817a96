/*
 * Keeps a baluster pattern and a post pattern together and gives access to the per-tread settings,
 * which are stored as parameters of the owning type. The per-tread getters and setters look up
 * that owner through findType(). The two integer settings go through getNumber() and setNumber(),
 * the family id through the type's own accessors.
 */
#include "railing/type/BalusterPlacement.h"

#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "frame/Warn.h"
#include "railing/type/BaseRailingAttr.h"

RUNTIME_CLASS_IMPL(BalusterPlacement, 1, makeADDEntry("m_oBalusterPattern", &Self::m_oBalusterPattern, Slots::Filled),
                   makeADDEntry("m_oPostPattern", &Self::m_oPostPattern, Slots::Filled))

BalusterPlacement::BalusterPlacement()
    : m_oBalusterPattern(adopted(makeOwner<BalusterPattern>())), m_oPostPattern(adopted(makeOwner<PostPattern>())) {
  m_oBalusterPattern->setDistributionJustification(PatternJustification::Center);
}

// Both patterns are copied, not shared, so the copy can be edited alone. The source must hold
// both, as neither pointer is tested.
BalusterPlacement::BalusterPlacement(const BalusterPlacement& other)
    : DataObject(other),
      m_oBalusterPattern(adopted(other.m_oBalusterPattern->copy())),
      m_oPostPattern(adopted(other.m_oPostPattern->copy())) {}

bool BalusterPlacement::isValidBalusterFamilyId(const ADocument* document, ElementId id) {
  checks(FUNCTION_ID).notNull(document, "document");
  const auto* symbol = document->get<FamilySymbol>(id);
  return id == invalidElementId || (symbol && symbol->getCategoryId() == TypeKinds::baluster.category);
}

// -- Balusters per tread

BaseRailingAttr* BalusterPlacement::findType() const {
  auto* type = getOwner<BaseRailingAttr>();
  if (!type) warn("Could not find owner of the Baluster Placement object.");
  return type;
}

// No owner gives nullopt, while an owner whose parameter is missing or not an integer gives 0. So
// getBalusterPerTreadNumber() answers -1 in the first case and 0 in the second.
std::optional<int> BalusterPlacement::getNumber(std::int64_t parameter) const {
  const BaseRailingAttr* type = findType();
  if (!type) return std::nullopt;
  const Owner<ParameterValue> value = type->getParameterValue(ElementId(parameter));
  return value && value->isInteger() ? value->asInteger() : 0;
}

// A refused value ends in a warning, with no result for the caller to test. Without an owner
// nothing is written.
void BalusterPlacement::setNumber(std::int64_t parameter, int value, const char* refusal) {
  BaseRailingAttr* type = findType();
  if (type && type->setParameterValue_(ElementId(parameter), IntegerParameterValue(value)) != ErrCode::ok)
    warn(refusal);
}

bool BalusterPlacement::getUseBalusterPerTreadOnStairs() const {
  return getNumber(RailingTypeParameter::balusterSpacingType).value_or(0) != 0;
}

int BalusterPlacement::getBalusterPerTreadNumber() const {
  return getNumber(RailingTypeParameter::balustersPerTread).value_or(-1);
}

ElementId BalusterPlacement::getBalusterPerTreadFamilyId() const {
  const BaseRailingAttr* type = findType();
  return type ? type->getBalusterFamilySymbolId() : invalidElementId;
}

void BalusterPlacement::setUseBalusterPerTreadOnStairs(bool use) {
  setNumber(RailingTypeParameter::balusterSpacingType, use, "Can't set use baluster per tread parameter.");
}

void BalusterPlacement::setBalusterPerTreadNumber(int balusterPerTreadNumber) {
  checks(FUNCTION_ID).positive(balusterPerTreadNumber, "balusterPerTreadNumber");
  setNumber(RailingTypeParameter::balustersPerTread, balusterPerTreadNumber,
            "Can't set baluster per tread number parameter.");
}

void BalusterPlacement::setBalusterPerTreadFamilyId(ElementId balusterPerTreadFamilyId) {
  BaseRailingAttr* type = findType();
  const ADocument* document = token().getDocument();
  // Runs before the owner is used, so a bad id is refused even without one. With no document to
  // look the family up in, only the invalid id passes.
  checks(FUNCTION_ID)
      .that(document ? isValidBalusterFamilyId(document, balusterPerTreadFamilyId)
                     : balusterPerTreadFamilyId == invalidElementId,
            "balusterPerTreadFamilyId", "The balusterPerTreadFamilyId doesn't refer to a valid baluster family.");
  if (type) type->setBalusterFamilySymbolId(balusterPerTreadFamilyId);
}
