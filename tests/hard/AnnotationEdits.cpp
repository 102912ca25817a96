#include "TolvaneDB/SubelementHelper.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/Level.h"
#include "hard/Edits.h"
#include "railing/element/BaseRailing.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

namespace {

void addStairsPath(User& user) {
  const HostOrLinkElementId stairs(user.idOf<StairsElement>());
  const ElementId type = user.idOf<StairsPathType>();
  StairsPathElement::create(&user.document, stairs, type, user.idOf<DBViewPlan>());
}

void addNumbers(User& user) {
  const ElementId view = user.idOf<DBView>();
  const StairsRun& run = user.some<StairsRun>();
  const HostOrLinkElementId level(user.oneIn(2) ? run.getStairs()->getBaseLevelId() : user.idOf<Level>());
  NumberSystem::create(&user.document, view, HostOrLinkElementId(run.getId()),
                       user.choice<StairsNumberSystemReferenceOption>(), level);
}

void addTag(User& user, Element& tagged) {
  const Owner<SubelementHelper> parts = SubelementHelper::createHelper(&tagged);
  const int key = parts && !parts->getSubelementKeys().empty() ? user.oneOf(parts->getSubelementKeys()) : -1;
  const ElementId view = user.some<DBView>().getId();
  user.document.addElement(makeOwner<IndependentTag>(&user.document, view, tagged.getId(), key, user.somewhere()));
}

}  // namespace

Edits annotationEdits() {
  using enum Edit::Place;
  static const Edit edits[] = {
      {"stairs path", 1, Outside, addStairsPath},
      {"path parameter", 2, Outside, toSome<StairsPathElement, enterParameter>},
      {"path type parameter", 2, Outside, toSome<StairsPathElement, enterTypeParameter>},
      {"path type", 1, Outside, toSome<StairsPathElement, changeType>},
      {"move path", 1, Outside, toSome<StairsPathElement, moveElement>},
      {"paste path", 1, Outside, toSome<StairsPathElement, pasteElement>},
      {"delete path", 1, Outside, toSome<StairsPathElement, deleteElement>},
      {"numbers", 4, Outside, addNumbers},
      {"numbers parameter", 3, Outside, toSome<NumberSystem, enterParameter>},
      {"paste numbers", 1, Outside, toSome<NumberSystem, pasteElement>},
      {"cut mark parameter", 1, Outside, toSome<CutMarkType, enterParameter>},
      {"tag stairs", 1, Outside, toSome<StairsElement, addTag>},
      {"tag component", 1, Outside, toSome<StairsRunAndLanding, addTag>},
      {"tag railing", 1, Outside, toSome<BaseRailing, addTag>},
  };
  return edits;
}
