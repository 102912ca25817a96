/*
 * Places the balusters of the oldest railings and keeps the symbol's list of baluster variants up
 * to date. BalusterPlacer51 starts from the variants of the last generation, follows the railing
 * path curve by curve, and lays out balusters on each stretch of the height profile. Every
 * baluster gets a foot, on a tread if one is sought and found, and a height that reaches the rail;
 * a variant of that shape is then requested and an instance of it attached. placeBalusters51
 * finally stores the variants in use and has the others deleted.
 */
#include "legacy/railing/Balusters51.h"

#include "Lumora/GInstance.h"
#include "Lumora/GRep.h"
#include "Orbisk/Face.h"
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "frame/Warn.h"
#include "legacy/railing/OldestRailing.h"
#include "legacy/railing/RailHeights51.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/host/RailingHostHelper.h"
#include "sweep/SweepCurves.h"

namespace {

// The balusters of the last generation. The stored list may name any element: what is no baluster of the symbol stays
// out.
Arr<paramsAndId> findFormerVariants(const BaseRailingSym& symbol) {
  // An instance owned by another element must not get into this list, because what stays unused in
  // it is deleted at the end.
  Arr<paramsAndId> variants;
  for (ElementId id : symbol.getUsedBalusterInstIds()) {
    const auto* instance = symbol.getOther<FamilyInstance>(id);
    if (!instance || instance->getOwnerElemId() != symbol.getId()) continue;
    paramsAndId& variant = variants.emplace_back();
    variant.m_instId = id;
    variant.m_famSymId = instance->getTypeId();
    variant.m_symId = instance->getComputedSymbolId();
    variant.m_height = instance->getParamStore().getDouble(FamilyInstance::heightParameter);
    variant.m_topAngle = instance->getParamStore().getDouble(FamilyInstance::topAngleParameter);
  }
  return variants;
}

class BalusterPlacer51 {
 public:
  BalusterPlacer51(BaseRailingSym& symbol, const OldestRailing& railing, GGroup& graphics)
      : m_symbol(symbol),
        m_railing(railing),
        m_type(railing.type),
        m_graphics(graphics),
        m_variants(findFormerVariants(symbol)) {}

  Err place(const HostCurvePairs& railPath) {
    // Without a usable family or spacing nothing is placed, yet the result is ok, so the caller
    // still goes on to tidy up the variants.
    const auto* family = m_symbol.getOther<FamilySymbol>(m_type.getBalusterFamilySymbolId());
    if (family && !family->getSymbolFamily())
      return warnAnd("Error getting baluster family, skipping balusters", ErrCode::ok);
    XYZ least, greatest;
    m_spacing = m_railing.getBalusterSpacing();
    if (!family || !family->getBBox(least, greatest) || m_spacing < almostZero) return ErrCode::ok;
    m_familyId = family->getPrimarySymbolId();  // which is the type of the instances, if the railing names a variant
    // In addInstance the family's y axis is laid along the path, hence its extent in y is the
    // width to space by, while x lies across and takes the baluster offset.
    m_width = greatest.y - least.y;
    m_railDepth = getDepthOfRailOver({least.x + m_type.getBalusterOffset(), greatest.x + m_type.getBalusterOffset()});

    // A descending railing has its first baluster on the last curve of the path, though the curves
    // are still visited in ascending order.
    const int startCurve = m_railing.isDescending() ? m_railing.path.numCurves() - 1 : 0;
    for (int i = 0; i < m_railing.path.numCurves(); ++i) {
      const GCurve& curve = *m_railing.path.getCurve(i);
      const Owner<GCurve> line = m_railing.offset(curve, m_type.getBalusterOffset());
      if (!line || StairsStringerRailUtil::isShortCurve(curve)) continue;
      if (m_railing.hasBalustersPerTread() && as<GArc>(&curve))
        m_spacing *=
            RailingHostHelper::create(&m_railing.railing)->getPerTreadCorrectionFactor(&m_railing.railing, &curve);
      // Renewed for each curve, since placeOnSegment may give up the search partway along one.
      m_looksForTreads = m_railing.isOnTreads();
      const HeightProfile profile = getProfile(i, railPath);
      for (std::size_t j = 0; j + 1 < profile.size(); ++j)
        if (const Err err = placeOnSegment(*line, profile[j], profile[j + 1], i == startCurve && j == 0)) return err;
    }
    return ErrCode::ok;
  }

  const Arr<paramsAndId>& getVariants() const { return m_variants; }

 private:
  using ProfilePoint = std::pair<double, double>;

  // 0 when the top rail passes beside the balusters.
  double getDepthOfRailOver(const Interval& baluster) const {
    if (m_type.getNumRails() == 0) return 0;
    int top = 0;
    // Counts down so that, of several rails at the railing height, the one with the lowest index
    // remains. If none matches, rail 0 is taken.
    for (int rail = m_type.getNumRails() - 1; rail >= 0; --rail)
      if (doublesAlmostEqual(m_type.getRailHeight(rail), m_type.getRailingHeight())) top = rail;
    const ProfileBounds bounds = m_railing.getRailBounds(top);
    const double offset = m_type.getRailOffset(top);
    // Merely touching is no overlap: the two must share more than the tolerance.
    const bool overlap =
        baluster.end > bounds.minX + offset + almostZero && baluster.start < bounds.maxX + offset - almostZero;
    // The depth is how far the profile reaches below its origin; a profile wholly above it takes
    // nothing from the balusters.
    return overlap ? std::max(-bounds.minY, 0.) : 0;
  }

  HeightProfile getProfile(int index, const HostCurvePairs& railPath) {
    HeightProfile profile = m_railing.heights[index];
    // Up to version 2 the railing's own heights hold. Later ones follow the rail path, and where
    // that gives no height at a point, the railing's own height remains.
    if (m_railing.version() <= 2) return profile;
    const GCurve& curve = *m_railing.path.getCurve(index);
    if (auto ofRail = railPath.buildHeightProfileOnCurve(curve, m_firstPair)) return *ofRail;
    for (auto& [param, height] : profile) height = railPath.getHeightAtCurveParam(curve, param).value_or(height);
    return profile;
  }

  Err placeOnSegment(const GCurve& line, const ProfilePoint& from, const ProfilePoint& to, bool hasFirst) {
    // A step in the profile has two points at one parameter; it has no length to divide by.
    if (doublesAlmostEqual(from.first, to.first)) return ErrCode::ok;
    const Owner<GCurve> segment = copyBetweenParams(line, from.first, to.first);
    const double length = segment->approxLength();
    const auto distances = layOutOldestBalusters(length, m_width, m_spacing);
    // A stretch that cannot be laid out raises the warning but does not stop the others.
    if (!distances) {
      m_symbol.setWarning(RailingWarning::patterns, true);
      return ErrCode::ok;
    }
    const BalusterShape regular = getShapeUnderRail(*segment, to.second - from.second);
    // The entry at index 0 is used on the very first stretch of the start curve alone; elsewhere
    // the layout begins with the next.
    for (std::size_t k = hasFirst ? 0 : 1; k < distances->size(); ++k) {
      // Distances run to the near side of a baluster, so half the width leads to its middle. At
      // distance 1.9 with width 0.2 on a length of 4 the share is 0.5, and between heights 3 and 5
      // the point lies at 4.
      const double share = ((*distances)[k] + m_width / 2) / length;
      const XYZ point = atHeight(segment->evaluate(share, true), std::lerp(from.second, to.second, share));
      double foot = point.z;
      if (m_looksForTreads) {
        std::optional<double> tread;
        // If the test on a face fails, the rest of this stretch is left out. Whether the whole
        // placement fails too is up to the symbol.
        if (findTread(point, {std::min(from.second, to.second), std::max(from.second, to.second)}, tread))
          return m_symbol.shouldRailingSymReportError() ? ErrCode::failed : ErrCode::ok;
        foot = tread.value_or(foot);
        // The first baluster may miss the treads without consequence. A later miss ends the search
        // for the rest of the curve, and the feet then stay on the profile.
        m_looksForTreads = tread || k == 0;
      }
      // What would stand below the first riser is taken down to the bottom of the stairs.
      if (m_railing.isOnTreads() && foot + almostZero < m_railing.stairs->getHeightAtRiser(1))
        foot = m_railing.stairs->getMinHeight();
      // The top stays under the rail wherever the foot goes: for a point at 4 and a tread at 3.75,
      // the baluster grows by 0.25.
      addInstance(atHeight(point, foot), segment->unitTangent(share, true),
                  {regular.height + point.z - foot, regular.topAngle});
    }
    return ErrCode::ok;
  }

  BalusterShape getShapeUnderRail(const GCurve& segment, double rise) const {
    const double angle = std::atan2(rise, vecDist(segment.getEnd(0), segment.getEnd(1)));
    if (m_railDepth <= almostZero || std::abs(angle) >= BalusterShape::steepestEnd) return {m_type.getRailingHeight()};
    // The depth is measured square to the rail, but the baluster is shortened vertically: at a
    // cosine of 0.8, a depth of 0.08 takes off 0.1. On arcs the depth is taken as it is.
    return {m_type.getRailingHeight() - m_railDepth / (as<GArc>(&segment) ? 1 : std::cos(angle)), angle};
  }

  // The elevation of the highest one under the point.
  Err findTread(const XYZ& point, const Interval& heights, std::optional<double>& found) const {
    // Needs the stairs, so it may be called only for a railing on treads. Without a symbol for
    // them nothing is found.
    const Stairs_Legacy& stairs = *m_railing.stairs;
    const StairsSym_Legacy* treads = stairs.getStairsSym_Legacy();
    // Runs from the top down and stops at the first hit, which makes it the highest. Riser numbers
    // start at 1, tread indices at 0.
    for (int i = treads ? treads->getOrderedStairs().count() - 1 : -1; i >= 0 && !found; --i) {
      const double elevation = stairs.getHeightAtRiser(i + 1);
      // For a stretch between 3 and 4 and risers of 0.5, only treads from 2.5 to 4 are tested.
      // This keeps out flights that pass over or under the point. Older versions test them all.
      if (m_railing.version() > 2 &&
          (elevation > heights.end + almostZero || elevation + stairs.getRiserHeight() < heights.start - almostZero))
        continue;
      const auto* face = as<Face>(treads->getGeometryFromId(treads->getPlanFaceTag(i)));
      int state = WithinState::outside;
      if (const Err err = face ? face->pntxyzWithinFace(point, vertexTolerance, state) : ErrCode::ok) return err;
      if (state != WithinState::outside) found = elevation;
    }
    return ErrCode::ok;
  }

  void addInstance(const XYZ& foot, const XYZ& ahead, const BalusterShape& shape) {
    // m_variants goes along to be searched and marked: this is the one place where a variant can
    // become used, which placeBalusters51 reads later.
    const ElementId variant = m_symbol.getNewBalusterSymId(m_familyId, shape, m_variants);
    if (!variant.isValid()) return;
    // The axes are across, backwards and up. For a path towards +x they are +y, -x and +z, a
    // right-handed frame.
    auto instance = makeOwner<GInstance>(
        InstanceInfo{m_symbol.getDocument(), {vecCross(zAxis, ahead), -ahead, zAxis, foot}, variant});
    instance->setTag(m_nextTag--);
    m_graphics.attachSubNode(std::move(instance));
  }

  BaseRailingSym& m_symbol;
  const OldestRailing& m_railing;
  const BaseRailingAttr& m_type;
  GGroup& m_graphics;
  ElementId m_familyId;
  double m_width = 0, m_spacing = 0, m_railDepth = 0;
  bool m_looksForTreads = false;
  // Tags count down from just under the largest int, one for each instance attached.
  int m_firstPair = 0, m_nextTag = std::numeric_limits<int>::max() - 1;
  Arr<paramsAndId> m_variants;
};

}  // namespace

Err placeBalusters51(BaseRailingSym& symbol, const OldestRailing& railing, const HostCurvePairs& railPath,
                     GGroup& graphics) {
  BalusterPlacer51 placer(symbol, railing, graphics);
  // On an error the stored list stays as it was, and no variant is deleted.
  if (const Err err = placer.place(railPath)) return err;
  Arr<ElementId>& used = symbol.getUsedBalusterInstIdsForWrite();
  // The placer read the former ids in its constructor, so the list can be rebuilt from its
  // variants now, but not before.
  used.clear();
  for (const paramsAndId& variant : placer.getVariants()) {
    if (variant.isUsed)
      used.append(variant.m_instId);
    else
      symbol.getDocument()->deleteElementDeferred(variant.m_instId);
  }
  return ErrCode::ok;
}
