// What a view shows of a sketched stairs or ramp.
#include "Drumvel/ViewJoins.h"
#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Lumora/InstanceQueries.h"
#include "Lumora/Pick.h"
#include "Orbisk/ViewCutters.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "legacy/drawing/SketchedStairsPlan.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/editing/PaintTarget.h"
#include "stairs/drawing/FlightPicks.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"

namespace {

// What the cutter leaves of the flight that lies that far above the symbol; null for nothing.
Owner<Geometry> cutFlight(const StairsSym_Legacy& symbol, const DBView& view, const GenericCutterBase& cutter,
                          double lift) {
  // Lowers a clone of the cutter instead of raising the solids, which stay where the symbol has
  // them. For the third flight of a stairs 10 high the lift is 20, and a plane at 24 cuts the
  // symbol at 4.
  const Geometry* solids = symbol.getGeometry();
  const std::optional<Outline> box = solids ? solids->computeBBox() : std::nullopt;
  Owner<GenericCutterBase> lowered = cutter.clone();
  Trf down;
  down.setToTranslation(zAxis * -lift);
  lowered->transform(down);
  // A flight that the cutter removes entirely is found by its box, before the costly cut.
  if (!box || lowered->bboxPositionWithRespectToCutter(*box) < 0) return nullptr;
  bool anyLeft = false;
  Owner<Geometry> left =
      StairsGRepUtils::cutGeometryWithCutter(*lowered, *solids, view, symbol.getStairs()->getCategoryId(),
                                             {.splitComponents = !symbol.shouldUse51code(),
                                              .splitDisjoint = symbol.getStairsVersion() >= 3,
                                              .markResult = true},
                                             &anyLeft);
  // The flag decides, not the pointer: a cut that leaves nothing gives null.
  return anyLeft ? std::move(left) : nullptr;
}

// None while it is shown: the base representation serves.
Owner<GRep> generateCutGrep(const Stairs_Legacy& stairs, const DBView& view, const GenericCutterBase& cutter,
                            bool& shown) {
  // Makes graphics of its own only if the cutter passes through the box of the stairs. A box
  // wholly on the kept side, or no box, gives null with shown true; one wholly cut away gives null
  // with shown false.
  constexpr int mostFlights = 100002;
  const std::optional<Outline> box = stairs.getGRep() ? GOutliner::computeOutline(*stairs.getGRep()) : std::nullopt;
  const int position = box ? cutter.bboxPositionWithRespectToCutter(*box) : 1;
  shown = position >= 0;
  if (position != 0) return nullptr;

  int numFlights = 1;
  // An error from the count is taken as a single flight.
  if (stairs.getNumFlights(&numFlights)) numFlights = 1;
  // Upright planes cut all flights alike.
  const bool cutsAlike = std::ranges::all_of(
      cutter.getCuttingPlanes(), [](const Plane& plane) { return std::abs(plane.getNorm().z) <= almostZero; });
  const StairsSym_Legacy& symbol = *stairs.getStairsSym_Legacy();
  Owner<GRep> root = StairsGRepUtils::makeElementGraphics(getStyleOfCategory(stairs, stairs.getCategoryId()));
  Owner<Geometry> left;
  for (int i = 0; i < std::min(numFlights, mostFlights); ++i) {
    const double lift = i * stairs.getHeight();
    // When the planes are upright, the result for the first flight serves for the others too.
    // Otherwise the cut depends on the lift and is made anew for each flight.
    if (i == 0 || !cutsAlike) left = cutFlight(symbol, view, cutter, lift);
    if (!left) continue;
    if (stairs.isTransient()) left->setVisibleType(VisibleType::Hidden);
    Owner<GRep> flight = StairsGRepUtils::makeElementGraphics();
    flight->makeItGSymbol();
    flight->setElementId(symbol.getId());
    // A copy, because the same geometry may be needed again for the next flight.
    flight->attachSubNode(left->copyObject());
    // Instances count from 1, so the flight with index 0 and no lift is number 1.
    StairsRailingGRepConstructionUtils::addSymbolInstanceToGGroup(stairs.getDocument(), *root, std::move(flight), lift,
                                                                  symbol.getId(), i + 1);
  }
  // If no flight left anything, the empty root is still returned and shown tells that there is
  // nothing to see.
  shown = root->numSubNodes() > 0;
  return root;
}

}  // namespace

// Plans are drawn anew; other views get graphics only where a cutter passes through the stairs.
// Null therefore has two meanings outside plans, and shown tells them apart: use the base
// representation, or show nothing.
Owner<GRep> Stairs_Legacy::generateGRep(const DBView& view, bool* shown) const {
  bool ignored = false;
  bool& isShown = shown ? *shown : ignored;
  const RemapperSetter remapper(getSketch());
  if (const auto* plan = as<DBViewPlan>(&view)) {
    Owner<GRep> graphics = generatePlanGRep(*this, *plan);
    isShown = graphics != nullptr;
    return graphics;
  }
  const auto* section = as<DBViewSection>(&view);
  // While the sketch is being edited, the stairs stays visible in sections but not in other views
  // such as 3D. The symbol is required here because the cutting below uses it unchecked.
  isShown = getStairsSym_Legacy() && (section || !isSketchBeingEdited());
  const bool isDetail = section && section->getSectionViewType_() == 1;
  // A null cutter leaves shown as it is, so the base representation serves.
  const Owner<GenericCutterBase> cutter = isShown && !isDetail ? view.getCutter() : nullptr;
  return cutter ? generateCutGrep(*this, view, *cutter, isShown) : nullptr;
}

// Acts only if the stairs itself is among the ids, and reports success either way.
Err Stairs_Legacy::tweakGRepsInView(const DBView& view, const Arr<ElementId>& ids) const {
  if (std::ranges::count(ids, getId()) > 0) cleanViewSpecific(view, *this);
  return ErrCode::ok;
}

bool Stairs_Legacy::getEquivalentPicksForAllStories(const Pick& pick, OwnerArr<Pick>* picks,
                                                    ElementId* symbolId) const {
  int numFlights = 1;
  // The order matters: the number of flights is needed before the pick can be repeated on them. A
  // pick outside the symbol or a failed count gives false and leaves symbolId untouched.
  if (!isSymbolPick(pick) || getNumFlights(&numFlights) || !repeatPickOnFlights(pick, numFlights, picks)) return false;
  if (symbolId) *symbolId = m_stairsSymbolId;
  return true;
}

// There are three answers: no value for an element that is no sketched stairs, a default id for a
// pick that does not fall on the symbol, and otherwise the id of the symbol.
std::optional<ElementId> findPaintedSymbolOfSketchedStairs(const Element& picked, const Pick& pick) {
  const auto* stairs = as<Stairs_Legacy>(&picked);
  if (!stairs) return {};
  return stairs->getEquivalentPicksForAllStories(pick, nullptr, nullptr) ? stairs->getStairsSymbolId() : ElementId();
}
