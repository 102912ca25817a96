#pragma once
#include <optional>

#include "Lumora/Pick.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "Tarvek/XYZ.h"
#include "TolvaneDB/Atom.h"

class DBView;
class Element;
class Face;
class ShapeHandleControlData;
class StairsRun;
class TrfInfo;

// What the handles of runs and landings share. A handle is a face or curve of its element, picked by its tag.

// The controls that the host shows for a handle.
enum class HandleKind { Dot = 0, SideArrows = 1, Arrow = 2, Move = 5, HollowDot = 6 };

int getPickedTag(const Pick* pick);  // -1 for none
void addHandlePick(const Element& element, int tag, crs::Set<Pick>& picks);
void addHandlePick(const Element& element, const Face* face, crs::Set<Pick>& picks);  // a debug warning for none
// Fills the data, when there are any, and answers true.
bool offerHandle(ShapeHandleControlData* data, HandleKind kind, const XYZ& position, const XYZ& arrow = {});

// A side that goes out and back ends a hair beside where it was. The least width of the type is meant then, for each
// narrower run has a warning.
void setDraggedWidth(StairsRun& run, double width);

bool looksVertically(const DBView& view);

// The innermost element of a pick, and the pick without those that lead to it.
struct InnermostPick {
  InnermostPick(const Element& outermost, const Pick& whole);
  Element* element = nullptr;
  Pick pick;
};
// None: the pick is no line of a surface pattern.
std::optional<Err> genericTrfPatternSubPick(const Element& outermost, const Pick& pick, const TrfInfo& info,
                                            Arr<Atom>* atoms);
