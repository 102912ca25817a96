#pragma once
#include "TolvaneDB/ParamDefCombo.h"

// The baluster family of a railing type: none, a family of the document, or for the oldest types their classic
// baluster.
class ParamDefBalusterSymbol : public ParamDefCombo {
  RUNTIME_RECORD(ParamDefBalusterSymbol, ParamDefCombo)
 public:
  explicit ParamDefBalusterSymbol(ElementId id = invalidElementId) : ParamDefCombo(id) {}
  void getChoiceList(const ADocument* document, const Arr<ElementId>* edited, ComboChoiceList* list) const override;
  bool getChoiceText(const ControlledConstDocAccess& access, ElementId id, AString* text) const override;
};
