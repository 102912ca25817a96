#include "railing/type/HandRailType.h"
#include "railing/type/StairsRailingAttr.h"
#include "railing/type/TopRailType.h"
#include "stairs/element/StairsRailings.h"

// The railing type takes the top rail type, so it comes last.
void RailingUtils::addDefaultNewRailingSystemType(ADocument* document) {
  TopRailType::addDefaultTopRailType(document);
  HandRailType::addDefaultHandRailType(document);
  StairsRailingAttr::addDefaultNewRailingSystemType(document);
}
