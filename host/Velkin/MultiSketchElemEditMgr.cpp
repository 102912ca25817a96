#include "Velkin/MultiSketchElemEditMgr.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"

RUNTIME_CLASS_IMPL(MultiSketchElemEditMgr, 1, makeADDEntry("m_sketchIds", &Self::m_sketchIds))

void MultiSketchElemEditMgr::setEdited(ADocument& document, ElementId elementId, Arr<ElementId> sketchIds) {
  if (!document.getAppInfo(infoType)) document.addAppInfo(makeOwner<MultiSketchElemEditMgr>());
  auto& mode = *getForWrite<MultiSketchElemEditMgr>(&document, infoType);
  mode.m_sketchIds = std::move(sketchIds);
  mode.setEditedElemId(elementId);
}

const MultiSketchElemEditMgr* getMultiSketchElemEditMgr(const ADocument* document) {
  static const MultiSketchElemEditMgr idle;
  const auto* mode = AppInfo::get<MultiSketchElemEditMgr>(document, MultiSketchElemEditMgr::infoType);
  return mode ? mode : &idle;
}
