#include "stairs/editing/Handles.h"

#include "Orbisk/Face.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/PatternHelper.h"
#include "Velkin/Controls.h"
#include "Velkin/DBView.h"
#include "frame/Warn.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRun.h"

int getPickedTag(const Pick* pick) {
  return pick && pick->last() && !pick->last()->getTags().empty() ? pick->last()->getTags().back() : -1;
}

void addHandlePick(const Element& element, int tag, crs::Set<Pick>& picks) {
  Pick pick(element.getId());
  pick.pushTag(tag);
  picks.insert(pick);
}

void addHandlePick(const Element& element, const Face* face, crs::Set<Pick>& picks) {
  if (!face) return warn("Where is the face reference?");
  addHandlePick(element, face->getTag(), picks);
}

bool offerHandle(ShapeHandleControlData* data, HandleKind kind, const XYZ& position, const XYZ& arrow) {
  if (!data) return true;
  data->setControlPos(position);
  data->setArrowDir(arrow);
  data->kind = static_cast<int>(kind);
  return true;
}

void setDraggedWidth(StairsRun& run, double width) {
  const StairsType* type = run.getStairsType();
  const bool isLeast = type && std::abs(width - type->getMinRunWidth()) < vertexTolerance;
  run.setActualRunWidth(isLeast ? type->getMinRunWidth() : width);
}

bool looksVertically(const DBView& view) { return vecLength2d(view.getLookingDirection()) <= almostZero; }

InnermostPick::InnermostPick(const Element& outermost, const Pick& whole) : pick(whole) {
  while (pick.getEntries().count() > 1) pick.dropFirst();
  if (pick.last()) element = outermost.getOtherElement(pick.last()->getElementId());
}

std::optional<Err> genericTrfPatternSubPick(const Element& outermost, const Pick& pick, const TrfInfo& info,
                                            Arr<Atom>* atoms) {
  const InnermostPick inner(outermost, pick);
  PatternHelper* patterns = inner.element ? inner.element->getPatternHelperForWrite() : nullptr;
  return patterns ? patterns->genericTrfPatternHelperImpl(inner.pick, info, atoms) : std::nullopt;
}
