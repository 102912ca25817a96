#pragma once
#include "TolvaneDB/ParamDef.h"

// A parameter that names an element type of one category, with "none" among the choices or without.
class StairsParamDefTypeCombo : public ParamDef {
 public:
  StairsParamDefTypeCombo(ElementId id, ElementId category, bool hasNoneChoice)
      : ParamDef(id, ParamStorageType::ElementId), m_categoryId(category), m_hasNoneChoice(hasNoneChoice) {}
  ElementId getCategoryId() const { return m_categoryId; }
  bool getHasNoneChoice() const { return m_hasNoneChoice; }

 private:
  ElementId m_categoryId;
  bool m_hasNoneChoice;
};
