#pragma once
#include "Tarvek/AObject.h"
#include "Tarvek/ElementId.h"

// What a copy of a member still knows of its multistory stairs, until the paste helper adds it there.
struct StairsElementExtraDataWrapper : AObject {
  RUNTIME_CLASS(StairsElementExtraDataWrapper, AObject)
 public:
  explicit StairsElementExtraDataWrapper(ElementId id) : multistoryStairsId(id) {}
  ElementId multistoryStairsId;
};
