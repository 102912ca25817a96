/*
 * Finds out whether solids built from one record can serve for another after a rigid move. What
 * shapes the solids is compared first, and then the outlines yield the move. For lists of records
 * the test is stricter: indices, curve ids and rear risers must agree too, and one move must fit
 * all pairs. An empty result means that the old solids cannot be placed for the new records.
 */
#include "sweep/tread/TreadRecord.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveComparison.h"

namespace {

bool isSameProfile(const TreadProfile& a, const TreadProfile& b) {
  if (a == b) return true;
  const auto isSameCurve = [](const Owner<GCurve>& p, const Owner<GCurve>& q) {
    return p->getId() == q->getId() && StairsRailingGeometryUtils::areCurvesEqual(p.get(), q.get(), almostZero);
  };
  return a && b && std::ranges::equal(a->getCurveArray(), b->getCurveArray(), isSameCurve);
}

std::optional<Trf> placeOutline(const MarkedOutline& model, const MarkedOutline& other) {
  // Compared exactly, slants included, since the loops alone say nothing of nosings or risers.
  if (model.edges != other.edges) return {};
  return StairsRailingGeometryUtils::areCurveLoopsRigidlyEqual(model.loop.get(), other.loop.get(), zAxis);
}

bool hasSameIds(const MarkedOutline& a, const MarkedOutline& b) {
  const auto id = [](const Owner<GCurve>& curve) { return curve->getId(); };
  return std::ranges::equal(a.loop->getCurveArray(), b.loop->getCurveArray(), {}, id, id);
}

// What a placed copy does not take over, of two records that have a placement.
bool agreeInTheRest(const TreadRecord& a, const TreadRecord& b) {
  return a.index == b.index && hasSameIds(a.outline, b.outline) &&
         isSameProfile(a.rearRiserProfile, b.rearRiserProfile);
}
// The bare tread of the second filler is read without a check here: findPlacement has to run
// first, which makes sure that both have one or neither has.
bool agreeInTheRest(const FillerRecord& a, const FillerRecord& b) {
  const auto ends = [](const Owner<GCurve>& curve) { return curve->getEnds(); };
  const auto sizes = [](const FillerRecord& of) {
    return std::tuple(of.index, of.height, of.thickness, of.thicknessBelow, of.riserHeight, of.depth);
  };
  // The exact comparison of the curve ends lets only fillers pass that have not moved; the ids
  // alone would let a shifted one through.
  return sizes(a) == sizes(b) && hasSameIds(a.outline, b.outline) &&
         std::ranges::equal(a.outline.loop->getCurveArray(), b.outline.loop->getCurveArray(), {}, ends, ends) &&
         (!a.bareTread || agreeInTheRest(*a.bareTread, *b.bareTread));
}

template <class Record>
std::optional<Trf> placeAll(const Arr<Record>& models, const Arr<Record>& others) {
  if (models.size() != others.size()) return {};
  std::optional<Trf> common;
  for (std::size_t i = 0; i < models.size(); ++i) {
    const std::optional<Trf> placement = findPlacement(models[i], others[i]);
    if (!placement || !agreeInTheRest(models[i], others[i])) return {};
    // The first pair sets the move and the later ones must match it. For two empty lists it is
    // never set, so the result is none and the caller builds.
    if (!common) common = placement;
    if (!common->isEqual(*placement, almostZero)) return {};
  }
  return common;
}

}  // namespace

SharedSides sidesOf(const Arr<FillerRecord>& fillers) {
  SharedSides sides;
  for (const FillerRecord& filler : fillers) sides.add(*filler.outline.loop);
  return sides;
}

std::optional<Trf> findPlacement(const TreadRecord& model, const TreadRecord& other) {
  // The height is left out: with the outline at the underside and equal thicknesses, the move of
  // the outline carries the top along.
  const bool isAlike = doublesAlmostEqual(model.thickness, other.thickness) && model.hasTread == other.hasTread &&
                       model.treadMaterial == other.treadMaterial && model.riserMaterial == other.riserMaterial &&
                       isSameProfile(model.treadProfile, other.treadProfile) &&
                       isSameProfile(model.nosingProfile, other.nosingProfile) &&
                       isSameProfile(model.riserProfile, other.riserProfile);
  return isAlike ? placeOutline(model.outline, other.outline) : std::nullopt;
}

std::optional<Trf> findPlacement(const FillerRecord& model, const FillerRecord& other) {
  const bool hasWedge = std::ranges::any_of(model.outline.edges, [](const TreadEdge& edge) { return edge.slant != 0; });
  // Only the sum is compared: 0.6 + 0.2 - 0.1 and 0.7 + 0.1 - 0.1 are both 0.7. Without a slanted
  // edge there is no wedge, and the sum does not matter.
  const auto wedgeHeight = [](const FillerRecord& of) { return of.riserHeight + of.thicknessBelow - of.thickness; };
  const bool isAlike = doublesAlmostEqual(model.depth, other.depth) && model.material == other.material &&
                       (!hasWedge || doublesAlmostEqual(wedgeHeight(model), wedgeHeight(other))) &&
                       model.bareTread.has_value() == other.bareTread.has_value();
  const std::optional<Trf> placement = isAlike ? placeOutline(model.outline, other.outline) : std::nullopt;
  if (!placement || !model.bareTread) return placement;
  const std::optional<Trf> ofNosing = findPlacement(*model.bareTread, *other.bareTread);
  // The nosing is part of the block, so it has to make the same move as the outline.
  return ofNosing && ofNosing->isEqual(*placement, almostZero) ? placement : std::nullopt;
}

std::optional<Trf> findCommonPlacement(const Arr<TreadRecord>& models, const Arr<TreadRecord>& others) {
  return placeAll(models, others);
}
std::optional<Trf> findCommonPlacement(const Arr<FillerRecord>& models, const Arr<FillerRecord>& others) {
  return placeAll(models, others);
}
