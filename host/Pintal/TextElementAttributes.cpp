/*
 * Gives a text type its letters' face, size and width, and answers parameter requests for them.
 * Face and size lie in a font element of their own, whose id the type stores in its attribute
 * part. A request goes to that part first and reaches the base type only when the part answers
 * that the parameter is not its own. The font is made once the type is added to a document; until
 * then the part has nothing to read or write unless it already names one.
 */
#include "Pintal/TextElementAttributes.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ParamDef.h"

RUNTIME_CLASS_IMPL(FontElem, 1, makeADDEntry("m_name", &Self::m_name), makeADDEntry("m_size", &Self::m_size))
RUNTIME_CLASS_IMPL(LineAndTextAttr, 1, makeADDEntry("m_fontId", &Self::m_fontId),
                   makeADDEntry("m_lineStyleId", &Self::m_lineStyleId))
RUNTIME_CLASS_IMPL(TextElementAttributes, 1, makeADDEntry("m_attributes", &Self::m_attributes),
                   makeADDEntry("m_showsBox", &Self::m_showsBox), makeADDEntry("m_boxOffset", &Self::m_boxOffset))

bool ParamDefTextType::offers(const Element& element) const { return as<TextElementAttributes>(&element); }

// Any setting but olderStairsText gets the second pair. In feet, 1/96 is an eighth of an inch and
// 1/128 is 3/32 of an inch.
double annotationSetting(int setting, const AUnits& units) {
  return setting == AnnotationSetting::olderStairsText ? units.getUniversalUnits_(1. / 96, 0.003)
                                                       : units.getUniversalUnits_(1. / 128, 0.0025);
}

FontElem::FontElem(const ControlledDocAccess& access, ElementId ownerId) : Element(access) {
  setOwnerElemId(ownerId);
  // The units come from the document, so without one the size keeps its initial 0.
  if (const ADocument* document = access.getDocument())
    m_size = annotationSetting(AnnotationSetting::text, document->getAUnits_());
}

void LineAndTextAttr::setupStyles(const Element& type) {
  ADocument* document = type.getDocument();
  const auto* before = type.getOther<FontElem>(m_fontId);
  // A font that the type already owns stays, so a second call changes nothing. One that belongs to
  // another type serves only as a pattern, since sharing it would let a change here alter that
  // type too.
  if (!document || (before && before->getOwnerElemId() == type.getId())) return;
  auto font = makeOwner<FontElem>(document, type.getId());
  if (before) {
    font->setName(before->getName());
    font->setSize(before->getSize());
  }
  m_fontId = document->addElement(std::move(font));
}

Owner<ParameterValue> LineAndTextAttr::getParameterValue(const ControlledDocAccess& access, ElementId id) const {
  const auto* font = as<FontElem>(access.getElement(m_fontId));
  if (font && id == fontParameter) return makeOwner<StringParameterValue>(font->getName());
  if (font && id == sizeParameter) return makeOwner<DoubleParameterValue>(font->getSize());
  return {};
}

Err LineAndTextAttr::setParameterValue(const ControlledDocAccess& access, ElementId id, const ParameterValue& value) {
  auto* font = as<FontElem>(access.getElement(m_fontId));
  if (!font || (id != fontParameter && id != sizeParameter)) return ErrCode::missing;
  // Infinity is above 0, hence the extra test; NaN already fails the comparison. A refused value
  // leaves the font untouched.
  if (id == fontParameter && value.isString() && !value.asString().isEmpty())
    font->setName(value.asString());
  else if (id == sizeParameter && value.isDouble() && value.asDouble() > 0 && std::isfinite(value.asDouble()))
    font->setSize(value.asDouble());
  else
    return ErrCode::badArgument;
  return ErrCode::ok;
}

TextElementAttributes::TextElementAttributes(const ControlledDocAccess& access) : ElementType(access) {
  addParamDouble(widthFactorParameter, 1);
}

double TextElementAttributes::getWidthFactor() const {
  const Owner<ParameterValue> factor = getParameterValue(widthFactorParameter);
  // A type made by the default constructor has not been given this parameter by it, so 1 stands
  // in.
  return factor && factor->isDouble() ? factor->asDouble() : 1;
}

void TextElementAttributes::setTextBox(bool shown, double offset) {
  setField(m_showsBox, shown, AtomKind::element);
  setField(m_boxOffset, offset, AtomKind::element);
}

void TextElementAttributes::postDocAdd() {
  // The part writes its font id directly, without setField, so the type has to be announced as
  // changing beforehand.
  preTouchElement();
  m_attributes.setupStyles(*this);
}

void TextElementAttributes::listParams(Arr<ElementId>& ids) const {
  ids.append(LineAndTextAttr::fontParameter);
  ids.append(LineAndTextAttr::sizeParameter);
  ElementType::listParams(ids);
}

Owner<ParameterValue> TextElementAttributes::getParameterValueImpl(ElementId id) const {
  if (Owner<ParameterValue> value = m_attributes.getParameterValue(getDocAccess(), id)) return value;
  return ElementType::getParameterValueImpl(id);
}

Err TextElementAttributes::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const Err err = m_attributes.setParameterValue(getDocAccess(), id, value);
  // Only "missing" is passed on; a refused value ends here.
  if (err == ErrCode::missing) return ElementType::setParameterValueImpl(id, value);
  // The part changes another element, the font, so the type itself has to report that its
  // parameter changed.
  if (!err) markAtomTouched(AtomKind::parameter, id);
  return err;
}
