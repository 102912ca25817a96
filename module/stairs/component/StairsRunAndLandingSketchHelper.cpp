/*
 * Prepares the sketch of a run or landing for editing and brings the component up to date
 * afterwards. Boundary lines are joined at the start, and curves without valid data are tagged as
 * risers. At the end, the atoms that depend on the edit are marked as touched. For a run, the way
 * up is then carried over from the layout it had, and only after that is a new layout generated to
 * place a missing path.
 */
#include "stairs/component/StairsRunAndLandingSketchHelper.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"

RUNTIME_CLASS_TEST_ONLY(StairsRunAndLandingSketchHelper)

namespace {
// Elements that are no curves, and curves without stairs data, are passed over.
bool hasStairsPath(const Sketch& sketch) {
  return std::ranges::any_of(sketch.getAllElements(), [&](ElementId id) {
    const CurveElem* curve = sketch.getCurveElem(id);
    const auto* data = curve ? as<StairsCurveData>(curve->getUserData()) : nullptr;
    return data && data->getCurveType() == StairsCurveData::StairsPath;
  });
}

// Counted in curves, not by length.
std::optional<XYZ> getMiddle(const RiserChain* riser) {
  // With 3 segments the index is 1 and the middle of that curve is taken. With 4 it is also 1, but
  // the point is the end of that curve, where the two halves meet. A null or empty riser gives
  // none.
  const int count = riser ? riser->numSegments() : 0;
  const GCurve* curve = count > 0 ? riser->getCurve((count - 1) / 2) : nullptr;
  if (!curve) return {};
  return count % 2 == 0 ? curve->getEnd(1) : curve->evaluate(0.5, true);
}

// The layout takes it from the direction of the boundaries, which may have been drawn again from their other ends.
void keepWayUp(StairsRun& run, const Sketch& sketch) {
  // This has to be read before the layout is generated again, because it tells where the foot and
  // the top were.
  const StairsRunLayoutInfo& before = run.getCompatibleCrvInfo();
  auto* cell = run.getCellForWrite<StairsSketchedRunCell>();
  StairsRunLayoutInfo drawn;
  // One riser gives no direction to compare, and a sketch that yields no layout leaves the flip as
  // it was.
  if (!cell || before.numRisers() < 2 || drawn.reconstruct(run.getDocAccess(), sketch.getAllElements(), false)) return;
  const auto foot = getMiddle(before.begin().get()), top = getMiddle(before.last().get()),
             first = getMiddle(drawn.begin().get()), last = getMiddle(drawn.last().get());
  if (!foot || !top || !first || !last) return;
  const auto distance = [](const XYZ& a, const XYZ& b) { return vecLength2d(a - b); };
  // Pairs the new end risers with the old ones both ways and takes the shorter sum, measured in
  // plan so that height plays no part. If the foot was at 0 and the top at 10, and the new risers
  // go from 1 to 11, the sums are 2 and 20: the same way. A tie counts as the same way too.
  const bool isSameWay =
      distance(*first, *foot) + distance(*last, *top) <= distance(*first, *top) + distance(*last, *foot);
  // Flipped when the drawn direction disagrees with the old one: same way but not leading upstairs
  // gives true, same way and leading upstairs gives false.
  cell->setFlipped(isSameWay != drawn.doesLeadingGoUpstairs());
}

void addStairsPath(Sketch& sketch, const XYZ& start, const XYZ& end) {
  ADocument* document = sketch.getDocument();
  auto element = makeOwner<CurveElem>(sketch.getDocAccess(), makeOwner<GLine>(start, end), sketch.getId(),
                                      sketch.getSketchPlaneId());
  // The type is set before the document takes over the element, since the pointer is moved away in
  // the next statement.
  element->setUserData(makeOwner<StairsCurveData>(StairsCurveData::StairsPath, invalidElementId, invalidElementId));
  sketch.addCurveElem(document->addElement(std::move(element)));
}
}  // namespace

StairsRunAndLanding* StairsRunAndLandingSketchHelper::getStairsRunAndLanding() const {
  return as<StairsRunAndLanding>(getElement());
}

ElementId StairsRunAndLandingSketchHelper::getSketchId(int) const { return getStairsRunAndLanding()->getSketchId(); }

ResourceId StairsRunAndLandingSketchHelper::getSketchBasedElementNameIDS() const { return {"ID_STAIRS_RUN", 50078}; }

std::vector<CurveElem*> StairsRunAndLandingSketchHelper::findLines(const Sketch& sketch, int type) {
  std::vector<CurveElem*> lines;
  // Curves without geometry are left out, so callers may use the geometry of each line they get.
  for (const ElementId id : sketch.getAllElements())
    if (CurveElem* line = sketch.getCurveElem(id);
        line && line->getGeomCurve() && StairsCurveData::getStairsCurveType(*line) == type)
      lines.push_back(line);
  return lines;
}

void StairsRunAndLandingSketchHelper::startEditingUpdate() {
  const Sketch* sketch = getSketch();
  if (!sketch) return;
  Arr<ElementId> boundary;
  for (const CurveElem* line : findLines(*sketch, StairsCurveData::Boundary)) boundary.append(line->getId());
  autoJoin(sketch->getDocument(), true, boundary);
}

void StairsRunAndLandingSketchHelper::endEditingUpdate(ADocument* document, bool remakeSupports) {
  StairsRunAndLanding* component = getStairsRunAndLanding();
  if (!document || !component) return;
  if (remakeSupports) component->markAtomTouched(StairsComponentAtom::automaticSupports);
  // The mark is set for a landing whether or not its supports are remade.
  if (component->isLanding()) component->markAtomTouched(StairsComponentAtom::treadRunInfo);

  Sketch* sketch = getSketch();
  auto* run = as<StairsRun>(component);
  // Comes before generateRunLayout, which has to work with the flip that is set here.
  if (sketch && run) keepWayUp(*run, *sketch);
  // The layout is generated here only when the path is missing. A sketch that already has one is
  // left alone.
  if (!sketch || !run || hasStairsPath(*sketch) || run->generateRunLayout() != ErrCode::ok) return;
  const StairsRunLayoutInfo& layout = component->getCompatibleCrvInfo();
  // With a single riser the path would start and end at the same point.
  if (layout.numRisers() < 2) return;
  const auto start = getMiddle(layout.begin().get()), end = getMiddle(layout.last().get());
  if (start && end) addStairsPath(*sketch, *start, *end);
}

void StairsRunAndLandingSketchHelper::updateCurveAuxData(const UserElemCurveDataAccess& access) const {
  const UserElemCurveData* data = access.getUserData();
  // Data that is still valid for this element and sketch is kept, so a boundary or path line does
  // not turn into a riser.
  if (data && data->isAuxDataValidForUser(getElement(), &access.getSketch())) return;
  access.setUserData(makeOwner<StairsCurveData>(StairsCurveData::Riser, invalidElementId, invalidElementId));
}

TrueFalseMaybe::Enum StairsRunAndLandingSketchHelper::allowCurveType_SH_impl(ElementId, CurveType type, bool isBound,
                                                                             ResourceId* message) const {
  // Checked before the type, so an unbounded curve is refused whatever it is, and this is the one
  // refusal that sets a message.
  if (!isBound) {
    if (message) *message = {"IDS_NO_FULL_CIRCLES", 40483};
    return TrueFalseMaybe::False;
  }
  if (type == CurveType()) return TrueFalseMaybe::Maybe;
  return type == CurveType::Line || type == CurveType::Arc ? TrueFalseMaybe::True : TrueFalseMaybe::False;
}
