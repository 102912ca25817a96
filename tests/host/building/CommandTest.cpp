/*
 * Tests the commands that move, paste, delete, split and rewrite elements, with a small element
 * class made for the purpose. Fence holds the data, and its helpers answer the questions that each
 * command asks before and while it changes the fence. Two of the helpers come from overrides in
 * Fence, and the other two from factories registered for its class. The Commands fixture makes two
 * fences, of which one stands on the other, so that dependencies, copies and deletions have
 * something to follow.
 */
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/NewtonSolver.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/ParamBindings.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/SubelementHelper.h"
#include "Velkin/SplitHelper.h"
#include "host/building/Building.h"

// A fence that knows only mirror, rotate and move. It stands on a host, and has posts as parts.
class Fence : public Element {
  RUNTIME_CLASS(Fence, Element)
 public:
  using Element::Element;
  XYZ start{1, 0, 0}, end{2, 0, 0};
  GeomRef host;
  // Keys of the posts, not positions: after post 2 is deleted, 0 and 1 keep their numbers.
  Arr<int> posts{0, 1, 2};
  // A plain counter, left out of the table of stored fields below.
  int lockNotices = 0;

  // Where mirror, rotate and move all end. With atoms given, the fence stays as it is and still
  // answers ok.
  Err apply(const Trf& trf, const Arr<Atom>* atoms) {
    if (!atoms) changeField(start, trf.transformPoint(start));
    if (!atoms) changeField(end, trf.transformPoint(end));
    return ErrCode::ok;
  }
  Err move(const XYZ& vector, Arr<Atom>* atoms) override { return apply(shiftBy(vector), atoms); }
  // A fence on a host may go only together with that host; one without a host may always go.
  bool canDeletePick(const Pick&, const PickPredicate& deleted, const PickPredicate&, AString*) const override {
    return !host.getElementId().isValid() || deleted.isPicked(host.getElementId());
  }
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
};
RUNTIME_CLASS_IMPL(Fence, 1, makeADDEntry("start", &Self::start), makeADDEntry("end", &Self::end),
                   makeADDEntry("host", &Self::host), makeADDEntry("posts", &Self::posts))

class Yard : public GroupHelper {
  RUNTIME_CLASS(Yard, GroupHelper)
 public:
  bool processMembersForMove(MoveType) const override { return true; }
};
RUNTIME_CLASS_IMPL(Yard, 1)

namespace {
// The cast is not checked, so this is for helpers of a Fence alone. It gives a fence that can be
// changed even from a const helper.
Fence& fenceOf(const auto* helper) { return static_cast<Fence&>(*helper->getElement()); }

struct FenceMoves : MoveHelper {
  using MoveHelper::MoveHelper;
  // False because the fence has no general transform: any motion has to arrive through mirror,
  // rotate and move.
  bool classAndAllSubclassesConvertedToGenTrf() const override { return false; }
  Err mirror(const Plane& plane, const MovePickPredicate&, Arr<Atom>* atoms) override {
    Trf trf;
    trf.setToMirror(plane.getOrigin(), plane.getNorm());
    return fenceOf(this).apply(trf, atoms);
  }
  Err rotate(const GLine& axis, double angle, Arr<Atom>* atoms) override {
    return fenceOf(this).apply(rotationAbout(axis, angle), atoms);
  }
  void notifyOnLock(ADocument*, bool) override { ++fenceOf(this).lockNotices; }
};

// A copy leaves a host that was not copied.
struct FencePaste : PasteHelper {
  using PasteHelper::PasteHelper;
  bool canCopyInternal(const PickPredicate&, ResourceId* reason, CanCopyArgs*) const override {
    // The caller may pass no reason, so it is written only where there is a place for it.
    if (fenceOf(this).isLocked() && reason) reason->number = 7;
    return !fenceOf(this).isLocked();
  }
  // Names the host as a parent that the copy needs, whether or not it is copied too.
  void addDummyParents(ElementIdSet* ids) const override { ids->insert(fenceOf(this).host.getElementId()); }
  Err replaceDummyParents(ADocument*, const ElementIdSet& dummies, const FindNewHostArgs*) override {
    // The dummies are parents that stayed behind. A host that was copied is not among them, and
    // the reference to it is kept.
    if (dummies.contains(fenceOf(this).host.getElementId())) fenceOf(this).host = {};
    return ErrCode::ok;
  }
};

struct FencePosts : SubelementHelper {
  using SubelementHelper::SubelementHelper;
  Arr<int> getSubelementKeys() const override { return fenceOf(this).posts; }
  bool canDeleteSubelement(int key) const override { return key != 0; }
  // The number of erased keys becomes the answer, so a key that is already gone gives false.
  bool deleteSubelement(int key) override { return std::erase(fenceOf(this).posts, key); }
};

// Shortens the fence; with a gap it then fails.
struct FenceSplit : SplitHelper {
  using SplitHelper::SplitHelper;
  bool canSplit() const override { return true; }
  std::optional<SplitPlace> checkSplit(const SplitRequest& request) const override { return SplitPlace{request.point}; }
  Err splitWithCurves(const SplitRequest& request, ElementId*) override {
    // The end is changed before the failure is answered, so that a test can see whether the caller
    // takes the change back.
    fenceOf(this).changeField(fenceOf(this).end, request.point);
    return request.secondPoint ? ErrCode::failed : ErrCode::ok;
  }
};
// Built before the tests run, these register the helpers for the class of Fence. A class without
// such an entry cannot be split, as the level below shows.
const HelperImpl::HelperFactory<FencePosts, SubelementHelper::FactorySlot> postsSlot(Fence::s_GetARunTimeClass());
const HelperImpl::HelperFactory<FenceSplit, SplitHelper::FactorySlot> splitSlot(Fence::s_GetARunTimeClass());

class Commands : public Building {
 protected:
  Commands() {
    edit([&] {
      host = add<Fence>();
      fence = add<Fence>();
      // The reference needs the id of the host, which exists once the host has been added.
      fence->host = GeomRef(host->getId(), 3);
    });
  }
  Fence *host = nullptr, *fence = nullptr;
};

TEST_F(Commands, AnyTransformReachesAnElementAsMirrorTurnAndShift) {
  Trf mirror;
  mirror.setToMirror({3, 1, 0}, asUnitOrZero({1, 2, 0}));
  const Trf turn = quarterTurnAbout({4, 4, 0}), lift = shiftBy({1, 2, 3});
  // Besides the plain shift, turn and mirror there are products of two, such as a half turn made
  // of two quarter turns, which have to be taken apart into the calls that the fence knows.
  for (const Trf& trf : {lift, turn, mirror, Trf::concatTrf(turn, turn), Trf::concatTrf(lift, mirror),
                         Trf::concatTrf(mirror, turn), quarterTurnAbout({}), findTrf(turn, Trf())}) {
    // Worked out anew each round, because the fence stays where the last transform left it.
    const std::string expected = show(trf.transformPoint(fence->start)) + show(trf.transformPoint(fence->end));
    edit([&] { EXPECT_EQ(transformPick(document, Pick(fence->getId()), trf), 0); });
    EXPECT_EQ(show(fence->start) + show(fence->end), expected);
  }
}

TEST_F(Commands, AGroupThatSaysSoMovesItsMembers) {
  edit([&] {
    host->addCell(makeOwner<Yard>());
    host->getGroupHelperForWrite()->addMembers(&document, {fence->getId()});
    // Only the host is named here. The fence follows as a member of the group and goes from
    // (1,0,0) to (1,5,0).
    transformElements(document, {host->getId()}, shiftBy({0, 5, 0}));
  });
  EXPECT_EQ(show(fence->start), "(1,5,0)");
}

TEST_F(Commands, APastedCopyLooksForParentsThatStayedBehind) {
  // The host is not copied, so the copy loses its reference, while the original stays in place.
  const auto* alone = document.get<Fence>(paste(*fence, shiftBy({0, 1, 0})));
  EXPECT_EQ(show(alone->start) + show(fence->start), "(1,1,0)(1,0,0)");
  EXPECT_FALSE(alone->host.getElementId().isValid());

  crs::Map<ElementId, ElementId> newIds;
  edit([&] { pasteElements(&document, {fence->getId(), host->getId()}, Trf(), newIds); });
  // Copied together, the new fence refers to the new host and not to the old one.
  EXPECT_EQ(document.get<Fence>(newIds[fence->getId()])->host.getElementId(), newIds[host->getId()]);

  Trf stretch;
  stretch.setToScaling(2);
  edit([&] {
    // A transform that changes the size is refused for pasting.
    EXPECT_NE(pasteElements(&document, {fence->getId()}, stretch, newIds), 0);
    // Locking what is already locked succeeds but gives no second notice, hence the count of one
    // below.
    EXPECT_TRUE(setPositionLocked(*fence, true) && setPositionLocked(*fence, true));
    ResourceId refusal;
    EXPECT_NE(pasteElements(&document, {fence->getId()}, Trf(), newIds, &refusal), 0);
    EXPECT_EQ(refusal.number, 7);
  });
  EXPECT_EQ(fence->lockNotices, 1);
  // The map was filled by the paste of two elements; a refused paste leaves it empty.
  EXPECT_TRUE(newIds.empty());
  // Two fences from the fixture, one pasted alone and two pasted together. The refused pastes
  // added none.
  EXPECT_EQ(document.all<Fence>().count(), 5);
}

TEST_F(Commands, TheUserDeletesWhatElementsAllow) {
  const Owner<SubelementHelper> posts = SubelementHelper::createHelper(fence);
  edit([&] {
    // Post 0 may not be deleted, and that refuses the whole request: post 1 is still there
    // afterwards.
    EXPECT_FALSE(deletePicks(document, {*posts->getPickForSubelementKey(1), *posts->getPickForSubelementKey(0)}));
    const Pick lastPost = *posts->getPickForSubelementKey(2);
    EXPECT_TRUE(deletePicks(document, {lastPost}));
    // The pick of the deleted post is stale. It must neither stand for the whole fence nor let the
    // host be deleted beside it.
    EXPECT_FALSE(deletePicks(document, {lastPost, Pick(host->getId())})) << "a part that is gone is not the whole";
    EXPECT_EQ(fence->posts, (Arr<int>{0, 1}));
    // Refused while the host stays, and allowed in the next step, where both are picked.
    EXPECT_FALSE(deletePicks(document, {Pick(fence->getId())}));
    EXPECT_TRUE(deletePicks(document, {Pick(fence->getId()), Pick(host->getId())}));
  });
  EXPECT_TRUE(document.all<Fence>().empty());
}

TEST_F(Commands, ASplitThatFailsChangesNothing) {
  edit([&] {
    // The second point asks for a gap even though it is the origin. The helper has set the end to
    // 1.2 by the time it fails, and the end must be back at 2.
    EXPECT_NE(splitElement(*fence, {{1.2, 0, 0}, XYZ()}), 0);
    EXPECT_EQ(fence->end.x, 2);
    EXPECT_NE(splitElement(*ground, {}), 0);
    EXPECT_EQ(splitElement(*fence, {{1.5, 0, 0}}), 0);
  });
  EXPECT_EQ(fence->end.x, 1.5);
}

TEST_F(Commands, StoredReferencesAreFoundAndRewrittenUndoably) {
  EXPECT_EQ(ElemDepFunctions::updateAndGetElementDependencies(document, host->getId()), ElementIdSet{fence->getId()});
  edit([&] {
    EXPECT_TRUE(visitModelInMemory<GeomRef>(*fence, [&](GeomRef& reference) {
      // Only the element of the reference changes; the number 3 in it has to survive, and undo
      // brings the host back.
      reference.setElementId(ground->getId());
      return true;
    }));
  });
  EXPECT_EQ(fence->host, GeomRef(ground->getId(), 3));
  document.undo();
  EXPECT_EQ(fence->host, GeomRef(host->getId(), 3));
}

TEST_F(Commands, ParametersAreBoundToCategoriesAndCopiedWhereBothHaveThem) {
  constexpr ElementId category(-2000126), both(-11), onlySource(-12), onlyTarget(-13);
  edit([&] {
    for (ElementId id : {both, onlySource, onlyTarget}) addParamBinding(document, category, id);
    for (ElementId id : {both, onlySource}) host->addParamDouble(id, 1);
    for (ElementId id : {both, onlyTarget}) fence->addParamDouble(id, 2);
    // Of the three bound parameters, just the one that both fences have is copied: its 2 becomes
    // 1. The target gains no new parameter and keeps the 2 that the source lacks.
    EXPECT_EQ(copyParams(*host, *fence, getParamBindings(document, category)), 0);
  });
  EXPECT_EQ(fence->getParamStore().getDouble(both), 1);
  EXPECT_EQ(fence->getParamStore().getDouble(onlyTarget), 2);
  EXPECT_FALSE(fence->getParameterValue(onlySource));
  EXPECT_EQ(getParamBindings(*reloaded(), category).count(), 3);
  // One undo takes back the whole edit, bindings included.
  document.undo();
  EXPECT_TRUE(getParamBindings(document, category).empty());
}

TEST(NewtonSolver, FindsARootOrGivesUp) {
  struct SquareRoot : NewtonSolver {
    explicit SquareRoot(double of) : of(of) {}
    // The value and the slope at t. From 1 the steps go to 1.5, 1.4167 and 1.4142.
    std::optional<Sample> evaluate(double t) const override { return Sample{t * t - of, 2 * t}; }
    double of;
  };
  EXPECT_NEAR(SquareRoot(2).solve(1).value_or(0), std::sqrt(2), 1e-10);
  // At 0 the slope is zero, so there is no next step.
  EXPECT_FALSE(SquareRoot(2).solve(0));
  // t * t + 2 has no real root, so the search has to end without one.
  EXPECT_FALSE(SquareRoot(-2).solve(0.7));
}
}  // namespace

// Defined down here because the helper types must be complete, and they in turn need Fence.
MoveHelper* Fence::getMoveHelper() { return keepHelper<FenceMoves>(); }
PasteHelper* Fence::getPasteHelper() { return keepHelper<FencePaste>(); }
