#pragma once
#include "TolvaneDB/ParamDefCombo.h"

// A parameter that names a family type of one category, picked from a list that may begin with "none".
class StairsParamDefSystemType : public ParamDefCombo {
  RUNTIME_RECORD(StairsParamDefSystemType, ParamDefCombo)
 public:
  StairsParamDefSystemType() = default;
  StairsParamDefSystemType(ElementId id, ElementId category, bool hasNoneChoice)
      : ParamDefCombo(id), m_categoryId(category), m_bHasNoneChoice(hasNoneChoice) {}

  void getChoiceList(const ADocument* document, const Arr<ElementId>* edited, ComboChoiceList* list) const override;
  bool getChoiceText(const ControlledConstDocAccess& access, ElementId id, AString* text) const override;

 private:
  ElementId m_categoryId;
  bool m_bHasNoneChoice = false;
};
