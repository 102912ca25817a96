#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "frame/NotBuiltYet.h"

class ADocument;
class StairsElement;

// Makes railings on the paths of the stairs whose places are not taken.
inline Err createRailingsForStairs(ADocument*, StairsElement*, int, Arr<ElementId>& /*created*/,
                                   const Arr<int>& /*takenPlaces*/) {
  notBuiltYet("createRailingsForStairs");
  return ErrCode::ok;
}

namespace RailingUtils {
// Makes the types that new railings take, as far as the document lacks them.
void addDefaultNewRailingSystemType(ADocument* document);
}  // namespace RailingUtils
