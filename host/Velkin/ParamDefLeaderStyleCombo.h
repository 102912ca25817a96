#pragma once
#include "TolvaneDB/ParamDefCombo.h"

// Offers no mark, with an empty text, and then all leader styles.
class ParamDefLeaderStyleCombo : public ParamDefCombo {
 public:
  explicit ParamDefLeaderStyleCombo(ElementId id) : ParamDefCombo(id) {}
  void getChoiceList(const ADocument* document, const Arr<ElementId>* edited, ComboChoiceList* list) const override;
  bool getChoiceText(const ControlledConstDocAccess& access, ElementId id, AString* text) const override;
};
