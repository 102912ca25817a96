#include "stairs/element/StairsFixture.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/GroupHelper.h"
#include "stairs/component/AscendraBasicWarning.h"

RUNTIME_CLASS_IMPL(TestComponent, 1, makeADDEntry("m_kind", &Self::m_kind), makeADDEntry("m_bottom", &Self::m_bottom),
                   makeADDEntry("m_top", &Self::m_top), makeADDEntry("m_width", &Self::m_width),
                   makeADDEntry("m_isSketched", &Self::m_isSketched))

namespace {

// A step that only leaves its trace.
class FittingStep : public RegenStep {
  RUNTIME_CLASS(FittingStep, RegenStep)
 public:
  using RegenStep::RegenStep;
  Err execute(const ControlledDocAccess&, Arr<Atom>*) override { return ErrCode::ok; }
};
RUNTIME_CLASS_TEST_ONLY(FittingStep)

}  // namespace

void TestComponent::joinTo(TestComponent& above) {
  const StairsLogicJoin join(
      getId(), StairsComponentLogicJoinEndType::ET_RunEnd, above.getId(),
      above.isRun() ? StairsComponentLogicJoinEndType::ET_RunStart : StairsComponentLogicJoinEndType::ET_Landing);
  getLogicJoinInfoFW().appendOneJoin(join);
  above.getLogicJoinInfoFW().appendOneJoin(join.mirrored());
}

void TestComponent::appendElevationSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<FittingStep>(Atom(9001, getId())));
}
void TestComponent::appendTreadDepthStep(ElementId neighbour, OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<FittingStep>(Atom(9002, getId(), neighbour)));
}

StairsTest::StairsTest() {
  debugWarnings().clear();
  Transaction transaction(&document, "house");
  ground = &level(0);
  upper = &level(10);
  standard = &type(0.6);
  transaction.commit();
}

Level& StairsTest::level(double elevation) {
  auto owned = makeOwner<Level>(&document, elevation);
  Level& added = *owned;
  document.addElement(std::move(owned));
  return added;
}

StairsType& StairsTest::type(double maxRiserHeight) {
  auto owned = makeOwner<StairsType>(&document);
  StairsType& added = *owned;
  document.addSymbol(std::move(owned));
  added.setMaxRiserHeight(maxRiserHeight);
  return added;
}

StairsElement& StairsTest::stairsBetween(const Level& base, const Level& top) {
  StairsElement* stairs = nullptr;
  edit([&] {
    stairs = StairsElement::create(&document, standard->getId());
    stairs->setBaseLevelId(base.getId());
    stairs->setTopLevelId(top.getId());
  });
  return *stairs;
}

TestComponent& StairsTest::add(StairsElement& stairs, TestComponent::Kind kind, double bottom, double top) {
  auto owned = makeOwner<TestComponent>(&document, stairs.getId(), kind, bottom, top);
  TestComponent& added = *owned;
  document.addElement(std::move(owned));
  stairs.getGroupHelperForWrite()->addMembers(&document, {added.getId()});
  return added;
}

bool StairsTest::hasWarning(ElementId id, int type) const {
  const ADocWarnings* warnings = ADocWarnings::get(&document);
  return warnings &&
         warnings->getKept().contains(AscendraBasicWarning(id, static_cast<AscendraBasicWarning::Type>(type)));
}
