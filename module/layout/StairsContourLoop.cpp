/*
 * Joins riser and boundary curves into one outline and builds a level face from it. The
 * constructors either copy their loops into a plain outline or make items of a riser and the
 * boundary after it, and takeItems strings these together in order. Both ways end in
 * buildTreadFace, which settles validity. The later queries count on that order and on the items
 * having passed the validity test.
 */
#include "layout/StairsContourLoop.h"

#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"

namespace {

bool hasCurves(const CurveLoop* loop) { return loop && !loop->isEmpty(); }
bool isUsable(const CurveLoop* loop) { return hasCurves(loop) && loop->isValid(); }
// A missing or empty loop is fine for a boundary, because two risers may meet directly.
bool isUsableOrEmpty(const CurveLoop* loop) { return !hasCurves(loop) || loop->isValid(); }

OwnerArr<StairsContourItem> makeTwoItems(Owner<CurveLoop>& riser1, double height1, Owner<CurveLoop>& boundary1,
                                         Owner<CurveLoop>& riser2, double height2, Owner<CurveLoop>& boundary2) {
  OwnerArr<StairsContourItem> items;
  items.append(makeOwner<StairsContourItem>(riser1, height1, boundary1));
  items.append(makeOwner<StairsContourItem>(riser2, height2, boundary2));
  return items;
}

// The curve and its parameter at a part of the outline, counted in curves.
CurveLoopPosition positionAt(const CurveLoop& outline, int numerator, int denominator) {
  // Curve index and share grow together, so the cuts run from the start of the first curve to the
  // end of the last. For four curves in three pieces they fall on curve 0 at 0, curve 1 at 1/3,
  // curve 2 at 2/3 and curve 3 at 1. The outline must have a curve.
  const int index = (outline.numCurves() - 1) * numerator / denominator;
  return {&outline, index, outline.getCurve(index)->rawParam(static_cast<double>(numerator) / denominator)};
}

// Cuts the outline into as many pieces.
std::vector<Owner<CurveLoop>> cutOutline(const CurveLoop& outline, int numPieces) {
  std::vector<Owner<CurveLoop>> pieces;
  // A piece ends at the very position where the next one starts, so no gap arises.
  for (int i = 0; i < numPieces; ++i)
    pieces.push_back(StairsGRepUtils::extractCurveLoopBetween(positionAt(outline, i, numPieces),
                                                              positionAt(outline, i + 1, numPieces)));
  return pieces;
}

}  // namespace

StairsContourItem::StairsContourItem(Owner<CurveLoop>& riserCurves, double height, Owner<CurveLoop>& boundaryCurves) {
  if (riserCurves && riserCurves->isEmpty()) {
    // Returns before anything is moved, so the caller keeps both loops.
    warn("Invalid argument : pRiserCurves!!");
    return;
  }
  m_riserCurves = std::move(riserCurves);
  m_boundaryCurves = std::move(boundaryCurves);
  m_height = height;
}

StairsContourLoop::StairsContourLoop(Owner<CurveLoop>& riser1, double height1, Owner<CurveLoop>& riser2, double height2,
                                     Owner<CurveLoop>& boundary1, Owner<CurveLoop>& boundary2, bool isLanding,
                                     bool isTread)
    : m_isTread(isTread), m_isLanding(isLanding) {
  // A plain outline just reads the loops, and the caller keeps them. Otherwise they are moved out
  // of the caller's owners, but not before all four have passed their tests.
  if (!isTread && !isLanding)
    copyOutline({riser1.get(), boundary1.get(), riser2.get(), boundary2.get()});
  else if (!isUsable(riser1.get()))
    warn("Invalid argument : pRiser1Curves!!");
  else if (!isUsable(riser2.get()))
    warn("Invalid argument : pRiser2Curves!!");
  else if (!isUsableOrEmpty(boundary1.get()))
    warn("Invalid argument : pBoundary1Curves!!");
  else if (!isUsableOrEmpty(boundary2.get()))
    warn("Invalid argument : pBoundary2Curves!!");
  else
    takeItems(makeTwoItems(riser1, height1, boundary1, riser2, height2, boundary2));
}

StairsContourLoop::StairsContourLoop(OwnerArr<StairsContourItem>& items, bool isLanding, bool isTread)
    : m_isTread(isTread), m_isLanding(isLanding) {
  if (items.count() < 2)
    warn("The number of StairsContourItem is too small!");
  else
    takeItems(std::exchange(items, {}));
}

StairsContourLoop::StairsContourLoop(Owner<CurveLoop>& riser, double height1, Owner<CurveLoop>& outline, double height2)
    : m_isTread(true), m_isLanding(true) {
  // The open status must be current before isOpen is asked below.
  if (outline) outline->updateOpenStatus();
  // Without a riser the outline has to go all the way round, so an open one is refused. With a
  // riser it may be open, as the riser fills the rest.
  if (!isUsable(outline.get()) || (riser ? !isUsable(riser.get()) : outline->isOpen()))
    warn("Invalid argument : pRiser1Curves!!");
  else
    cutLanding(riser, height1, *outline, height2);
}

void StairsContourLoop::copyOutline(const std::array<const CurveLoop*, 4>& parts) {
  auto contour = makeOwner<CurveLoop>();
  for (const CurveLoop* part : parts) StairsGRepUtils::appendCurveLoop(contour.get(), part);
  if (contour->isEmpty()) return warn("Invalid arguments.");
  m_contour = std::move(contour);
  buildTreadFace();
}

void StairsContourLoop::cutLanding(Owner<CurveLoop>& riser, double height1, const CurveLoop& outline, double height2) {
  // Either way four pieces result, in the order riser, boundary, riser, boundary. Without a riser,
  // the first quarter of the outline serves as one, and both risers then lie at height2.
  std::vector<Owner<CurveLoop>> pieces = cutOutline(outline, riser ? 3 : 4);
  if (riser)
    pieces.insert(pieces.begin(), std::move(riser));
  else
    height1 = height2;
  constexpr const char* texts[] = {"Invalid curve loop : pRiser1Curves!!", "Invalid argument : pBoundary1Curves!!",
                                   "Invalid argument : pRiser2Curves!!", "Invalid argument : pBoundary2Curves!!"};
  // Here the boundaries must have curves too. A riser from the caller has been moved into the
  // pieces by now and is not given back on failure.
  for (std::size_t i = 0; i < pieces.size(); ++i)
    if (!isUsable(pieces[i].get())) return warn(texts[i]);
  takeItems(makeTwoItems(pieces[0], height1, pieces[1], pieces[2], height2, pieces[3]));
}

void StairsContourLoop::takeItems(OwnerArr<StairsContourItem> items) {
  m_items = std::move(items);
  auto contour = makeOwner<CurveLoop>();
  for (const Owner<StairsContourItem>& item : m_items) {
    const CurveLoop *riser = item ? item->getRiserCurves() : nullptr,
                    *boundary = item ? item->getBoundaryCurves() : nullptr;
    // An unusable loop is left out of the contour while its item stays, so hasValidItems later
    // makes a tread or landing invalid.
    if (isUsable(riser))
      StairsGRepUtils::appendCurveLoop(contour.get(), riser);
    else
      warn("Invalid riser curves!");
    if (isUsableOrEmpty(boundary))
      StairsGRepUtils::appendCurveLoop(contour.get(), boundary);
    else
      warn("Invalid boundary curves!");
  }
  // Leaves the loop without contour and face, and not valid.
  if (contour->isEmpty()) return;
  m_contour = std::move(contour);
  buildTreadFace();
}

void StairsContourLoop::buildTreadFace() {
  m_contour->updateOpenStatus();
  // A plain outline counts as valid without further tests. For a tread or landing, the contour and
  // the items decide; the direction gives a warning but does not enter into the result.
  m_isValid = true;
  if (m_isTread || m_isLanding) {
    const bool isSound = m_contour->isValid();
    if (!isSound)
      warn("The StairsContourLoop is invalid.");
    else if (!m_contour->isCCW())
      warn("The StairsContourLoop is invalid because of the curve loop is not CCW.");
    m_isValid = isSound && hasValidItems();
  }
  // The face needs an elevation while the contour stays in plan, so a copy is moved. A plain
  // outline has no items and keeps its own elevation.
  Owner<CurveLoop> edge = m_contour->copy();
  if (!m_items.empty() && m_items[0]) StairsGRepUtils::moveCurveLoopToElevation(edge.get(), m_items[0]->getHeight());
  const Plane plane(StairsGRepUtils::getCurveLoopEndXYZ(*edge, 0), zAxis);
  m_geometry = makeOwner<Geometry>();
  // The face belongs to m_geometry, so this pointer lives no longer than that.
  m_treadFace = m_geometry->addFace(*edge, &plane);
}

bool StairsContourLoop::hasValidItems() const {
  return m_items.count() >= 2 && std::ranges::all_of(m_items, [](const Owner<StairsContourItem>& item) {
           return item && isUsable(item->getRiserCurves()) && isUsableOrEmpty(item->getBoundaryCurves());
         });
}

double StairsContourLoop::getTreadHeight(bool* flat) const {
  if (!isValid()) return warnAnd("Uninitialized StairsContourLoop.", 0.);
  // A plain outline can be valid without items, so this test must come before the first item is
  // read. A valid tread has at least two items, none null. On both early returns, `flat` stays
  // unset.
  if (!m_isTread) return warnAnd("Not a tread.", 0.);
  double lowest = m_items[0]->getHeight();
  bool allEqual = true;
  for (const Owner<StairsContourItem>& item : m_items) {
    // Compares with the first riser instead of the previous one, so small differences cannot add
    // up unnoticed.
    allEqual &= doublesAlmostEqual(item->getHeight(), m_items[0]->getHeight());
    lowest = std::min(lowest, item->getHeight());
  }
  if (flat) *flat = allEqual;
  return lowest;
}

int StairsContourLoop::getRiserNumAtCurve(int contourCurve, double* height) const {
  // Set at once, so that every way out without a riser leaves this value.
  if (height) *height = -1e30;
  if (m_firstRiserNum < 0) return warnAnd("Not a valid tread loop.", -1);
  if (contourCurve < 0) return -1;
  const auto countOf = [](const CurveLoop* loop) { return loop ? loop->numCurves() : 0; };
  // Counts the curves in the order in which takeItems appended them. With first number 5 and two
  // items of one riser curve and two boundary curves, curve 0 gives 5, curves 1 and 2 give -1,
  // curve 3 gives 6.
  int first = 0;
  for (int k = 0; k < m_items.count(); ++k) {
    const StairsContourItem& item = *m_items[static_cast<std::size_t>(k)];
    const int numRiserCurves = countOf(item.getRiserCurves());
    if (contourCurve < first + numRiserCurves) {
      if (height) *height = item.getHeight();
      return m_firstRiserNum + k;
    }
    first += numRiserCurves + countOf(item.getBoundaryCurves());
    // The curve lies before the next riser, so it belongs to the boundary just counted.
    if (contourCurve < first) return -1;
  }
  return -1;
}
