/*
 * Three checks on a document's state, which report through require with a message saying what was
 * found. One regenerates and demands an idle trace, one searches debug warnings for those raised
 * by regeneration code, and one deletes what was built and examines the remainder. The first and
 * the last act on the document they are given, so the deletion suits the end of its use.
 */
#include "hard/Invariants.h"

#include "Corvast/MaterialElem.h"
#include "Drumvel/HostObj.h"
#include "Pintal/TextElementAttributes.h"
#include "Sorvik/FamilyInstance.h"
#include "Terbin/SiteSurface.h"
#include "Velkin/Alignment.h"
#include "Velkin/DBView.h"
#include "Velkin/SketchPlane.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/solid/StairsTriserSymbol.h"

namespace {

template <class... Classes>
bool isOneOf(const Element& element) {
  // Folds over the classes with ||, so the casts stop at the first class that fits.
  return (as<Classes>(&element) || ...);
}

}  // namespace

void requireAtRest(ADocument& document) {
  // The trace read below is that of this call, so changes still pending beforehand show up as
  // rounds.
  document.regenerate();
  const auto& trace = document.regeneration().trace();
  require(trace.rounds == 0, "a second regeneration runs\n" + trace.toText());
}

void requireOrderlyRegeneration(const std::vector<DebugWarning>& warnings) {
  for (const DebugWarning& warning : warnings)
    require(warning.file.find("TolvaneDB/Regen") == std::string::npos, warning.message.utf8());
}

void requireNothingLeftBehind(ADocument& document) {
  Transaction transaction(&document, "clear");
  // Ids are gathered first and deleted after the loop, so the element map isn't changed while it
  // is walked.
  ElementIdSet built;
  for (const auto& [id, element] : document.elements())
    if (isOneOf<StairsElement, MultistoryStairs, Stairs_Legacy, BaseRailing, HostObj, SiteSurface, Alignment>(
            *element) ||
        (as<FamilyInstance>(element.get()) && !element->getOwnerElemId().isValid()))
      built.insert(id);
  document.deleteElementsAndChildren(built);
  require(transaction.commit() == TransactionStatus::Committed, "deleting everything is refused");
  for (const auto& [id, element] : document.elements()) {
    // These symbols are refused even if they also count as ElementType, which the list below lets
    // through.
    const bool isSymbol = isOneOf<StairsTriserSymbol, StairsSym_Legacy, BaseRailingSym, ContinuousRailSymbol>(*element);
    const auto* plane = as<SketchPlane>(element.get());
    // A plane may stay if it refers to a level and names no sketch.
    const bool isPlaneOfLevel = plane && as<Level>(plane->getRefElem_()) && !plane->getSketchId_().isValid();
    require(isPlaneOfLevel || (!isSymbol && isOneOf<ElementType, Level, DBView, MaterialElem, FontElem>(*element)),
            nameOf(*element) + " is left behind");
  }
}
