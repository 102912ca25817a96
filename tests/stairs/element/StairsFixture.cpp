#include "stairs/element/StairsFixture.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/GroupHelper.h"
#include "frame/AtomKinds.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/run/StairsRunCellBase.h"

RUNTIME_CLASS_IMPL(TestComponent, 1, makeADDEntry<Self, double>("m_bottom", &Self::m_bottom),
                   makeADDEntry<Self, double>("m_top", &Self::m_top))
RUNTIME_CLASS_IMPL(LandingSpan, 1, makeADDEntry<Self, double>("m_bottom", &Self::m_bottom),
                   makeADDEntry<Self, double>("m_top", &Self::m_top))

namespace {

class FittingStep : public RegenStep {
  RUNTIME_CLASS(FittingStep, RegenStep)
 public:
  using RegenStep::RegenStep;
  Err execute(const ControlledDocAccess&, Arr<Atom>*) override { return ErrCode::ok; }
};
RUNTIME_CLASS_TEST_ONLY(FittingStep)

class SketchedSpanCell : public StairsRunCellBase {
  RUNTIME_CLASS(SketchedSpanCell, StairsRunCellBase)
 public:
  InternalRunType::Enum getRunType() const override { return InternalRunType::Sketched; }
};
RUNTIME_CLASS_IMPL(SketchedSpanCell, 1)

template <class Span>
Span& addSpan(StairsElement& stairs, double bottom, double top) {
  ADocument* document = stairs.getDocument();
  const ElementId id = document->addElement(makeOwner<Span>(document, stairs.getId(), bottom, top));
  stairs.getGroupHelperForWrite()->addMembers(document, {id});
  return *document->get<Span>(id);
}

}  // namespace

void TestComponent::joinTo(StairsRunAndLanding& above) {
  const StairsLogicJoin join(
      getId(), StairsComponentLogicJoinEndType::ET_RunEnd, above.getId(),
      above.isRun() ? StairsComponentLogicJoinEndType::ET_RunStart : StairsComponentLogicJoinEndType::ET_Landing);
  getLogicJoinInfoFW().appendOneJoin(join);
  above.getLogicJoinInfoFW().appendOneJoin(join.mirrored());
  markAtomTouched(StairsComponentAtom::joins);
}

void TestComponent::makeSketched() {
  addCell(makeOwner<SketchedSpanCell>());
  markAtomTouched(AtomKind::element);
}

Owner<RegenStep> makeTracingStep(const Atom& atom) { return makeOwner<FittingStep>(atom); }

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

TestComponent& StairsTest::run(StairsElement& stairs, double bottom, double top) {
  const UnrecordedWrites setUp(document);
  TestComponent& added = addSpan<TestComponent>(stairs, bottom, top);
  added.setActualRunWidth(3);
  return added;
}

LandingSpan& StairsTest::landing(StairsElement& stairs, double elevation) {
  const UnrecordedWrites setUp(document);
  return addSpan<LandingSpan>(stairs, elevation, elevation);
}

bool StairsTest::hasWarning(ElementId id, int type) const {
  const ADocWarnings* warnings = ADocWarnings::get(&document);
  return warnings &&
         warnings->getKept().contains(AscendraBasicWarning(id, static_cast<AscendraBasicWarning::Type>(type)));
}
