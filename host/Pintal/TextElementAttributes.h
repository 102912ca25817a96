#pragma once
#include "TolvaneDB/ElementType.h"

namespace AnnotationSetting {
inline constexpr int text = 10, olderStairsText = 14, stairsText = 20;
}
// The usual size of a kind of annotation, in feet on the paper.
double annotationSetting(int setting, const AUnits& units);

inline constexpr const char* stockFontFaceName = "Arial";

// A face and a size, in feet on the paper. It belongs to the type that made it.
class FontElem : public Element {
  RUNTIME_CLASS(FontElem, Element)
 public:
  FontElem() = default;
  FontElem(const ControlledDocAccess& access, ElementId ownerId);

  AString getName() const override { return m_name; }
  void setName(const AString& name) { setField(m_name, name, AtomKind::element); }
  double getSize() const { return m_size; }
  void setSize(double size) { setField(m_size, size, AtomKind::element); }

 private:
  AString m_name = stockFontFaceName;
  double m_size = 0;
};

// The font of a type, as a stored part of it. The type announces its changes.
class LineAndTextAttr : public AObject {
  RUNTIME_CLASS(LineAndTextAttr, AObject)
 public:
  static constexpr ElementId fontParameter{-1006300}, sizeParameter{-1006301};

  // Once the type stands in its document: gives it a font of its own, which starts as the one that it named before.
  void setupStyles(const Element& type);
  ElementId getFontId() const { return m_fontId; }
  // The element that styles the type's lines; mostly none.
  ElementId getLineStyleId() const { return m_lineStyleId; }
  void setLineStyleId(ElementId id) { m_lineStyleId = id; }

  // Null and "missing" for another parameter, and before the styles are set up. An empty name and a size that is not
  // above 0 are refused.
  Owner<ParameterValue> getParameterValue(const ControlledDocAccess& access, ElementId id) const;
  Err setParameterValue(const ControlledDocAccess& access, ElementId id, const ParameterValue& value);

 private:
  ElementId m_fontId, m_lineStyleId;
};

// The type of texts.
class TextElementAttributes : public ElementType {
  RUNTIME_CLASS(TextElementAttributes, ElementType)
 public:
  static constexpr int typeGroup = 12;
  static constexpr ElementId widthFactorParameter{-1006327};

  TextElementAttributes() = default;
  explicit TextElementAttributes(const ControlledDocAccess& access);

  ElementId getFontId() const { return m_attributes.getFontId(); }
  const FontElem* getFont() const { return getOther<FontElem>(getFontId()); }
  double getWidthFactor() const;  // of its letters
  // The frame round a text, and how far from it that lies on the paper.
  bool getTextBoxVisibility() const { return m_showsBox; }
  double getTextBoxOffset() const { return m_boxOffset; }
  void setTextBox(bool shown, double offset);

  void postDocAdd() override;

 protected:
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;

 private:
  LineAndTextAttr m_attributes;
  bool m_showsBox = false;
  double m_boxOffset = 0;
};
