// What a support answers when it is moved, copied, tagged or painted: mostly that it goes with its host and its stairs.
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/FamilyHelper.h"
#include "TolvaneDB/LeaderHelper.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PartitionHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/component/ComponentCopying.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElementMembership.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportUtils.h"

namespace {

// Common base that gives a helper typed access to its support. The cast is unchecked, so these
// helpers may only belong to a StairsSupport, and support() must not be called while getElement()
// is null.
template <class Helper>
class HelperOfSupport : public Helper {
 public:
  using Helper::Helper;

 protected:
  StairsSupport& support() const { return static_cast<StairsSupport&>(*this->getElement()); }
  // Asks about the stairs that own the support, so the answer is the same for the supports of one
  // stairs in one document.
  bool isInEditing() const { return isStairsInEditing(support().getDocument(), support().getHostStairsId()); }
};

// Only a side support of the stairs in its edit mode moves by itself, across its own side.
class StairsSupportMoveHelper : public HelperOfSupport<MoveHelper> {
 public:
  using HelperOfSupport::HelperOfSupport;

  // For a pick of a part of the support the pattern helper is asked first, and if it gives an
  // answer that one is final, whether yes or no. Otherwise the support may move only along with
  // something else in the selection: its host component in edit mode, the whole stairs outside it.
  bool canMovePickImpl(const Pick& pick, const PickPredicate& selection, const DBView*) const override {
    const PatternHelper* patterns = pick.isSubPick() ? support().getPatternHelper() : nullptr;
    if (const std::optional<bool> answer = patterns ? patterns->canRotatePick(pick) : std::nullopt) return *answer;
    return selection.isPicked(isInEditing() ? support().getHostCompId() : support().getHostStairsId());
  }
  // Rotation follows the same rule as moving. The null view does no harm, because canMovePickImpl
  // ignores that argument.
  bool canRotatePick(const Pick& pick, const PickPredicate& selection, AString*, const ADocument*) const override {
    return canMovePickImpl(pick, selection, nullptr);
  }

  // Widens a move of the whole support to what it hangs on: the host component, and outside edit
  // mode the stairs too. A pick of a part, or a support that is not a member of stairs, adds
  // nothing.
  void expandMovePick(const Pick* pick, ElementIdSet& ids) const override {
    if (!StairsElementMembership::isAMember(&support()) || (pick && pick->isSubPick())) return;
    ids.insert(support().getHostCompId());
    if (!isInEditing()) ids.insert(support().getHostStairsId());
  }

  // True when the support must not be shifted by itself. If the host or the stairs are among the
  // moved elements, a shift would change the horizontal offset on top of their own move. A support
  // without host stairs is not held back by the first test.
  bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved) const override {
    return (support().getHostStairs() && !isInEditing()) || support().isMiddleSupport() ||
           moved.isPicked(support().getHostCompId()) || moved.isPicked(support().getHostStairsId());
  }

  // The order of the tests matters. A call with atoms changes nothing, and a mirroring transform
  // (negative determinant) is dealt with before the suppression test, so the path is mirrored even
  // when the support goes with its host. A missing transform is an error only for a support that
  // would really have been shifted. Of a transform that passes validation only the origin, its
  // translation, is used.
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override {
    if (atoms) return ErrCode::ok;
    const Trf* trf = info.getTrf();
    if (trf && trf->determinant() < 0) return mirrorPath(*trf);
    if (shouldSuppressGenTrfImpl(pick, moved)) return ErrCode::ok;
    if (!trf) return warnAnd("No Trf info!");
    if (pick && pick->isSubPick()) return ErrCode::ok;
    return StairsUtils::ValidateTrfAndPostFailure(&support(), trf) ? shift(trf->origin) : ErrCode::failed;
  }

 private:
  Err mirrorPath(const Trf& trf) const {
    const CurveLoop* path = support().getSupportPathCurveLoop();
    // The stored path is const, so a copy is transformed and then handed over. If there is no path
    // or the transform fails, null is handed over rather than a path that is not mirrored, and the
    // result is still ok.
    Owner<CurveLoop> mirrored = path ? path->copy() : nullptr;
    if (mirrored && mirrored->transformLoop(trf) != ErrCode::ok) mirrored = nullptr;
    support().acquireSupportPathCurveLoop(std::move(mirrored));
    return ErrCode::ok;
  }

  // Turns a free translation into a change of the horizontal offset, using only the part of it
  // that is square to the side face. With a face normal of (1, 0, 0) and a move of (-3, 2, 0) the
  // distance is 3, so the offset grows by 3 and the 2 along the face is dropped. Without a planar
  // side face nothing moves and the result is ok.
  Err shift(const XYZ& vector) const {
    const Face* face = support().getSideFace(support().getSideIdxFromInternalPerspective());
    if (!face || !face->isPlanar()) return ErrCode::ok;
    const std::optional<SurfacePoint> centre = face->evaluateAtCenterOfEnvelope();
    if (!centre) return warnAnd("Fail to evaluate the offset direction!");
    // A move along the side gives a distance of almost zero, and the offset is then not written at
    // all.
    if (const double distance = -vecDot(centre->normal, vector); std::abs(distance) > almostZero)
      support().setHorizontalOffset(support().getHorizontalOffset() + distance);
    return ErrCode::ok;
  }
};

class StairsSupportPasteHelper : public HelperOfSupport<PasteHelper> {
 public:
  using HelperOfSupport::HelperOfSupport;

  // A support is copied only together with its host component. When that is refused, the reason is
  // filled in only if the caller passed a place for it.
  bool canCopyInternal(const PickPredicate& copied, ResourceId* reason, CanCopyArgs* args) const override {
    const ElementId hostId = support().getHostCompId();
    // True when the cut takes subelements of the host but none of this support. Then the support
    // is refused although its host is picked. Without args this is false and only the pick of the
    // host counts.
    const bool takesPartOfHost =
        args && args->cutting.hasSubelementsOf(hostId) && !args->cutting.hasSubelementsOf(support().getId());
    if (copied.isPicked(hostId) && !takesPartOfHost) return PasteHelper::canCopyInternal(copied, reason, args);
    if (reason) *reason = {"String_Ascendra_CannotCopySupportsWithoutCopyHost", 6285};
    return false;
  }
  void addDummyParents(ElementIdSet* parents) const override {
    if (parents && support().getHostStairsId().isValid()) parents->insert(support().getHostStairsId());
  }
};

class StairsSupportPartitionHelper : public HelperOfSupport<PartitionHelper> {
 public:
  using HelperOfSupport::HelperOfSupport;
  // The host component answers in place of the support, so both follow the same rule. If the host
  // cannot be found, the support stays in its own partition.
  bool goesToPartitionOfOtherElement(PartitionMembershipOwner* owner) const override {
    Element* host = support().getOtherElement(support().getHostCompId());
    return host && host->getPartitionHelper()->goesToPartitionOfOtherElement(owner);
  }
};

class StairsSupportLeaderHelper : public HelperOfSupport<LeaderHelper> {
 public:
  using HelperOfSupport::HelperOfSupport;
  // The anchor is looked for on both boundary loops. If either is missing, curve is left as the
  // caller passed it.
  void getLeaderAnchor(const DBView& view, Owner<GCurve>& curve, const XYZ& point) const override {
    const CurveLoop *left = support().getBoundaryCurveLoop3d(SupportBoundary::Left),
                    *right = support().getBoundaryCurveLoop3d(SupportBoundary::Right);
    if (left && right) curve = StairsGRepUtils::findLeaderAnchor({left, right}, view, point);
  }
};

class StairsSupportFamilyHelper : public HelperOfSupport<FamilyHelper> {
 public:
  using HelperOfSupport::HelperOfSupport;
  bool allowsTypeChange() const override { return support().getIsTypeOverridden(); }
};

class StairsSupportRegenHelper : public HelperOfSupport<RegenHelper> {
 public:
  using HelperOfSupport::HelperOfSupport;
  // Makes the support depend on the appearance of its host, and adds no atom when there is no
  // valid host id.
  void addAppearanceParents(Arr<Atom>& atoms) const override {
    if (support().getHostCompId().isValid()) atoms.append(Atom(AtomKind::appearance, support().getHostCompId()));
  }
};

class StairsSupportDisplacementHelper : public HelperOfSupport<StairsRunAndLandingDisplacementHelper> {
 public:
  using HelperOfSupport::HelperOfSupport;
  ElementId getStairsId() const override { return support().getHostStairsId(); }
};

// This helper has no getter among those at the end of the file. A static factory object ties it to
// the run-time class of StairsSupport instead.
const HelperImpl::HelperFactory<StairsSupportDisplacementHelper, DisplacementHelper::FactorySlot> supportDisplacement(
    StairsSupport::s_GetARunTimeClass());

// Unlike the helpers above, this one is stored in the support as a cell, which is why it has a
// run-time class of its own. getOrCreatePatternHelper makes it without an element.
class StairsSupportPatternHelper : public HelperOfSupport<PatternHelper> {
  RUNTIME_CLASS(StairsSupportPatternHelper, PatternHelper)
 public:
  FaceMaterial getFaceMaterial(int faceTag) const override {
    const auto* face = as<Face>(support().getGeometryFromId(faceTag));
    if (!face) return {};
    const CategoryTable& categories = support().getDocument()->getStyleSettings().getCategoryTable();
    // The first valid id wins, from the most particular to the most general: the face, then the
    // support, then the category of supports. A face without a material on a support that has one
    // gets the support's, and the category is not considered. If none is valid, the empty result
    // is returned.
    for (const ElementId id :
         {face->getMaterialId(), support().getMaterialId(), categories.getMaterialId(StairsCategory::supports.below)})
      if (id.isValid()) return {false, id, true};
    return {};
  }

  // A material set on the support itself means that no defaults are used, and then the caller's
  // list is left alone.
  bool elementUsesDefaultsForMaterials(Arr<ElementId>* categories) const override {
    if (support().getMaterialId().isValid()) return false;
    if (categories) categories->append(StairsCategory::supports.below);
    return true;
  }

  // Along the support.
  Err getPatternPlacement(int, XYZ& origin, XYZ& x, XYZ& y) const override {
    // This test has to come before support(), which would dereference a null element.
    if (!getElement()) return ErrCode::failed;
    const GCurve* curve = support().getSupportHostRefCrv();
    if (!curve) return ErrCode::notApplicable;
    origin = curve->getEnd(0);
    y = curve->unitTangent(0, true);
    // The cross product with the vertical gives a level x at right angles to y: for y = (1, 0, 0)
    // it is (0, 1, 0). For a vertical y that product would be zero, so the X axis takes the place
    // of the vertical, and y = (0, 0, 1) gives (0, -1, 0). On a slope the product is shorter than
    // one, hence the scaling to unit length.
    x = asUnitOrZero(vecCross(vecsAreParallel(y, zAxis) ? XYZ(1, 0, 0) : zAxis, y));
    return ErrCode::ok;
  }
};

}  // namespace

RUNTIME_CLASS_IMPL(StairsSupportPatternHelper, 0)

MoveHelper* StairsSupport::getMoveHelper() { return keepHelper<StairsSupportMoveHelper>(); }
PasteHelper* StairsSupport::getPasteHelper() { return keepHelper<StairsSupportPasteHelper>(); }
PartitionHelper* StairsSupport::getPartitionHelper() { return keepHelper<StairsSupportPartitionHelper>(); }
LeaderHelper* StairsSupport::getLeaderHelper() { return keepHelper<StairsSupportLeaderHelper>(); }
FamilyHelper* StairsSupport::getFamilyHelper() { return keepHelper<StairsSupportFamilyHelper>(); }
RegenHelper* StairsSupport::getRegenHelper() { return keepHelper<StairsSupportRegenHelper>(); }

// The cell is added only when there is none yet, so repeated calls keep the same helper. Until the
// first call getPatternHelper may return null, which canMovePickImpl allows for.
PatternHelper* StairsSupport::getOrCreatePatternHelper() {
  if (!getPatternHelper()) addCell(makeOwner<StairsSupportPatternHelper>());
  return getPatternHelperForWrite();
}
