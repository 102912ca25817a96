#pragma once
#include "Tarvek/Err.h"
#include "TolvaneDB/ParamDefCombo.h"

// A parameter that names an element type of one category, shown and entered by the type's name.
class StairsParamDefTypeCombo : public ParamDefBrowseEdit {
  RUNTIME_RECORD(StairsParamDefTypeCombo, ParamDefBrowseEdit)
 public:
  StairsParamDefTypeCombo() = default;
  StairsParamDefTypeCombo(ElementId id, ElementId category, bool hasNoneChoice);
  ElementId getCategoryId() const { return m_categoryId; }
  bool getHasNoneChoice() const { return m_hasNoneChoice; }

  static AString getNameOfInvalidType();
  // The oldest tracked type of that name in any letter case. The name of the invalid type is no error.
  static ElementId getTypeIdFromName(const ControlledConstDocAccess& access, ElementId category, const AString& name,
                                     Err* error = nullptr);

  bool offers(const Element& element) const override;
  void formatStringImpl(const ControlledConstDocAccess& access, ElementId value, AString* text) const override;
  bool scanStringImpl(const ControlledConstDocAccess& access, const AString& text, ElementId* value,
                      AString* message) const override;

 private:
  ElementId m_categoryId;
  bool m_hasNoneChoice = false;
};
