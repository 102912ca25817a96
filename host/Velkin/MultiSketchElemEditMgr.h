#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "TolvaneDB/EditModeMgr.h"

// The mode in which the user edits an element that has several sketches, such as a sweep.
class MultiSketchElemEditMgr : public EditModeMgr {
  RUNTIME_CLASS(MultiSketchElemEditMgr, EditModeMgr)
 public:
  static constexpr int infoType = 60;
  int getInfoType() const override { return infoType; }
  const Arr<ElementId>& getSketchIds() const { return m_sketchIds; }  // those that are open

  // In a transaction of the caller; the invalid id leaves the mode.
  static void setEdited(ADocument& document, ElementId elementId, Arr<ElementId> sketchIds = {});

 private:
  Arr<ElementId> m_sketchIds;
};

// Never null.
const MultiSketchElemEditMgr* getMultiSketchElemEditMgr(const ADocument* document);
