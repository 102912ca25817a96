/*
 * Decides whether an editor may enter a value. The public check handles what is common to all
 * definitions, then hands over to the allowsImpl of the class for ranges and choices. Captions for
 * "none" and for choices are loaded when a definition is set up.
 */
#include "TolvaneDB/ParamDef.h"

#include "Tarvek/ParameterValue.h"
#include "Tarvek/Validation.h"

namespace {

AString textOf(const ResourceId& resource) {
  AString text;
  text.loadString(resource);
  return text;
}

}  // namespace

bool ParamDef::allows(const ParameterValue& value) const {
  if (m_isReadOnly) return false;
  // A Double parameter also takes a whole number; the last branch serves ElementId.
  const bool rightKind = m_storageType == ParamStorageType::Integer  ? value.isInteger()
                         : m_storageType == ParamStorageType::Double ? value.isDouble() || value.isInteger()
                         : m_storageType == ParamStorageType::String ? value.isString()
                                                                     : value.isElementId();
  return rightKind && allowsImpl(value);
}

bool ParamDefValue::allowsImpl(const ParameterValue& value) const {
  const double number = value.asDouble();
  // Negated so that NaN, which fails every comparison, is refused too.
  if (!(std::abs(number) <= largestLength)) return false;  // no angle or factor is greater either
  // What counts as zero everywhere else is not positive either.
  return m_allowed == AllowedValues::Any || number > almostZero ||
         (m_allowed == AllowedValues::NotNegative && number >= 0);
}

// Both bounds belong to the range: with 0 and 1, as for yes/no, 1 passes and 2 does not.
bool ParamDefInt::allowsImpl(const ParameterValue& value) const {
  return value.asInteger() >= m_lowest && value.asInteger() <= m_highest;
}

void ParamDefLevel::setNoneChoice(const ResourceId& caption, std::int64_t value) {
  m_noneCaption = textOf(caption);
  m_noneValue = value;
}

// The format is applied at each call, so a renamed level shows its new name.
AString ParamDefLevel::getCaptionOf(const AString& levelName) const {
  return m_nameFormat ? AString::formatRes(*m_nameFormat, levelName) : levelName;
}

ParamDefProfileFamily::ParamDefProfileFamily(ElementId id, const ResourceId& noneChoice, bool, int usage)
    : ParamDef(id, ParamStorageType::ElementId),
      m_noneCaption(textOf(noneChoice)),
      m_usage(static_cast<Usage>(usage)) {}

void ParamDefComboStatic::addImpl(int value, const ResourceId& text, ParamDefComboNestedParams nested) {
  m_choices.append({value, textOf(text), std::move(nested)});
}

// Compares the numbers only; a definition without choices refuses every value.
bool ParamDefComboStatic::allowsImpl(const ParameterValue& value) const {
  return std::any_of(m_choices.begin(), m_choices.end(),
                     [&](const Choice& choice) { return choice.value == value.asInteger(); });
}
