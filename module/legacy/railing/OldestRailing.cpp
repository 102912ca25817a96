/*
 * Gathers what the old generators read of a railing into one struct and keeps its path, heights
 * and side consistent. The constructor binds the symbol, railing and type; gatherPath then fills
 * the path, which the height and side methods read, so it has to run before them. Turning the path
 * flips the side sign with it, so that offsets stay on the same side of the railing. The free
 * functions open and close a generation and lay out balusters along a length.
 */
#include "legacy/railing/OldestRailing.h"

#include "Lumora/GRep.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/FailureResolution.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/host/CurvesAlongStairs.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/StairsRailingAttr.h"
#include "stairs/drawing/StairsCategories.h"

// Dereferences the railing and the type of the symbol, so the caller makes sure that both exist
// first. The struct keeps references and must not outlive them.
OldestRailing::OldestRailing(const BaseRailingSym& symbol)
    : symbol(symbol),
      railing(*symbol.getBaseRailing()),
      type(*symbol.getBaseRailingAttr()),
      stairs(as<Stairs_Legacy>(railing.getHost())),
      sideSign(symbol.getSideSign()) {}

bool OldestRailing::hasCurves() const { return railing.getSketch() && !railing.getSketch()->getAllElements().empty(); }
bool OldestRailing::isOnTreads() const { return stairs && !stairs->isARamp(); }

// Profiles run upstairs; the first one that does tells.
bool OldestRailing::isDescending() const {
  // Level profiles say nothing of the direction and are passed over; when no profile slopes, the
  // path does not count as descending. Heights must have been computed before.
  const auto sloped = std::ranges::find_if(
      heights, [](const HeightProfile& each) { return !doublesAlmostEqual(each.front().second, each.back().second); });
  return sloped != heights.end() && sloped->front().first > sloped->back().first;
}

Err OldestRailing::gatherPath(bool quietly) {
  // Takes the first element without a test, so hasCurves() has to hold.
  const Arr<ElementId> lines = railing.getSketch()->getAllElements();
  Arr<DirectedCurveElem> chain{{lines.front()}};
  unsigned message = 0;
  const Err err = BaseRailingSym::gatherCurves(railing.getDocAccess(), chain, stairs && !quietly, lines.count(),
                                               quietly ? &message : nullptr);
  // A quiet call goes on after an error, with the links that the chain holds by then.
  if (err && !quietly) return err;
  for (const DirectedCurveElem& link : chain) {
    const auto* line = railing.getOther<CurveElem>(link.id);
    if (!line || !line->getGeomCurve()) return ErrCode::failed;
    path.appendCopy(*line->getGeomCurve());
    // The sketch may have drawn a curve against the chain; flipping the copy lets the path run on
    // from head to tail.
    if (link.reversed) path.last()->flip();
  }
  return ErrCode::ok;
}

double OldestRailing::getBaseHeight() const { return stairs ? stairs->getMinHeight() : railing.getBaseHeight(); }

void OldestRailing::takeSides51() {
  // Changes the sign alone: the path keeps its direction and the profiles made here are dropped.
  if (version() > 2 && !generateCurvesAlongStairs3X(false, railing.getHost(), path, getBaseHeight()).isAllForward)
    sideSign = -sideSign;
}

void OldestRailing::turn() {
  path.flip();
  sideSign = -sideSign;
}

void OldestRailing::computeHeights(double baseHeight) {
  heights = generateCurvesAlongStairs3X(false, railing.getHost(), path, baseHeight).profiles;
  for (HeightProfile& profile : heights) joinStretchesOfOneSlope(profile);
}

void OldestRailing::computeHeightsUpstairs(double baseHeight) {
  computeHeights(baseHeight);
  if (!isDescending()) return;
  turn();
  // The first heights belong to the path before the turn, so they are made anew in its new order.
  computeHeights(baseHeight);
}

XYZ OldestRailing::getSideOf(const XYZ& direction) const {
  // With a direction of (1, 0, 0) the cross product is (0, -1, 0), the right-hand side, which a
  // side sign of -1 keeps and +1 reverses. An upright direction gives a zero vector.
  return asUnitOrZero(vecCross(direction, zAxis)) * -sideSign;
}

Owner<GCurve> OldestRailing::offset(const GCurve& curve, double distance) const {
  return curve.offset(distance * sideSign);
}

const CurveLoop* OldestRailing::findRailProfile(int rail) const {
  const auto* family = railing.getOther<FamilySymbol>(type.getRailProfileId(rail));
  return family && family->numProfileLoops() > 0 ? family->getProfileLoop(0) : nullptr;
}

ProfileBounds OldestRailing::getRailBounds(int rail) const {
  if (const CurveLoop* profile = findRailProfile(rail)) return ProfileBounds::of(profile);
  // Without a profile the rail is a box centred on its line, with its top at 0.
  return {-type.getRailingWidth() / 2, type.getRailingWidth() / 2, -type.getRailingThickness(), 0};
}

bool OldestRailing::hasBalustersPerTread() const {
  const auto* ofStairs = as<StairsRailingAttr>(&type);
  return ofStairs && ofStairs->isBalusterPerTreadSet() && isOnTreads();
}

double OldestRailing::getBalusterSpacing() const {
  constexpr int mostPerTread = 100;
  if (!hasBalustersPerTread()) return type.getBalusterSpacing();
  const int count = std::min(as<StairsRailingAttr>(&type)->getBalustersPerTread(), mostPerTread);
  // A tread of 1 foot with 4 balusters gives 0.25. The stairs are not null here, as the test for
  // balusters per tread includes them.
  return count > 0 ? stairs->getTreadDepth() / count : 0;
}

void OldestRailing::postFailure(const FailureDefinitionId& failure, bool offersDeletion) const {
  if (!symbol.getDocument() || !symbol.shouldRailingSymReportError()) return;
  auto message = makeOwner<FailureMessage>(failure, hasCurves() ? ElementIdSet{symbol.getId()} : ElementIdSet{});
  if (offersDeletion)
    message->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(symbol.getId()));
  symbol.getDocument()->postFailure(std::move(message));
}

GGroup& beginOldestGraphics(BaseRailingSym& symbol) {
  symbol.beginGeneration();
  symbol.getGeometryForWrite();
  GRep& graphics = *symbol.getOrCreateAndAddBaseGRep();
  graphics.setObjectType(3);
  graphics.makeItGSymbol();
  graphics.setGStyleId(getStyleOfCategory(symbol, symbol.getBaseRailing()->getCategoryId()));
  return graphics;
}

void finishOldestRailing(BaseRailingSym& symbol, const OldestRailing& railing) {
  symbol.setRailYDir(railing.path, -railing.sideSign);
  if (symbol.shouldRailingSymReportError()) symbol.processWarnings();
}

Owner<GCurve> copyBetweenParams(const GCurve& curve, double from, double to) {
  Owner<GCurve> piece = curve.copy();
  piece->boundCurve(from, to);
  if (from > to) piece->flip();
  return piece;
}

std::optional<std::vector<double>> layOutOldestBalusters(double length, double width, double spacing) {
  // A length of 10, a width of 1 and a spacing of 2 leave 9 for the starts: 4 gaps and a rest of
  // 1. The first two gaps become (1 + 2) / 2 = 1.5, and the starts are 0, 1.5, 3, 5, 7 and 9.
  const std::optional<int> gaps = BalusterPattern::toPlaceableCount(std::max(length - width, 0.) / spacing);
  if (!gaps) return {};
  const double rest = length - width - *gaps * spacing;
  const bool isEven = rest <= almostZero;
  const double firstGap = isEven ? spacing : (rest + spacing) / 2;
  std::vector<double> distances;
  for (int k = 0; k <= *gaps + !isEven; ++k)
    distances.push_back(k <= 2 ? k * firstGap : (k - 2) * spacing + 2 * firstGap);
  // Puts the last baluster flush whatever the sum gave. With no full gap, as for a length of 2, a
  // width of 1 and a spacing of 3, the loop yields 0 and 2, and the 2 becomes 1 here.
  distances.back() = length - width;
  return distances;
}
