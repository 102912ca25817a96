#pragma once
#include <gtest/gtest.h>

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDB/Transaction.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Level.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

// A step that only leaves its trace.
Owner<RegenStep> makeTracingStep(const Atom& atom);

// A run or landing that is nothing but a span of heights, on the riser lines or not, for tests of the stairs alone.
template <class Component>
class HeightSpan : public Component {
 public:
  HeightSpan() = default;
  HeightSpan(const ControlledDocAccess& access, ElementId stairs, double bottom, double top)
      : Component(access, stairs), m_bottom(bottom), m_top(top) {
    this->getGeomStepsForWrite().all().clear();
  }

  double getMinHeight() const override { return m_bottom; }
  double getTopElevation() const override { return m_top; }
  void setSpan(double bottom, double top) {
    this->setField(m_bottom, bottom, AtomKind::element);
    this->setField(m_top, top, AtomKind::element);
  }
  void flipAbout(double elevation) override { setSpan(2 * elevation - m_top, 2 * elevation - m_bottom); }

  // Nothing of what real components do.
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override { Element::getDetermRegenSteps(steps); }
  void propagateStep(const Atom&, RegenStepRepository&, bool, int) override {}
  Err finishOrGetParents(Arr<Atom>* parents) override { return Element::finishOrGetParents(parents); }
  void appendElevationSteps(OwnerArr<RegenStep>& steps) const override {
    steps.append(makeTracingStep(Atom(9001, this->getId())));
  }
  void appendTreadDepthStep(ElementId neighbour, OwnerArr<RegenStep>& steps) const override {
    steps.append(makeTracingStep(Atom(9002, this->getId(), neighbour)));
  }

 protected:
  double m_bottom = 0, m_top = 0;
};

class TestComponent : public HeightSpan<StairsRun> {
  RUNTIME_CLASS(TestComponent, StairsRun)
 public:
  using HeightSpan::HeightSpan;
  void makeSketched();
  void joinTo(StairsRunAndLanding& above);
};

class LandingSpan : public HeightSpan<StairsLanding> {
  RUNTIME_CLASS(LandingSpan, StairsLanding)
 public:
  using HeightSpan::HeightSpan;
};

// Levels at 0 and 10, and a type that allows risers of 0.6.
class StairsTest : public testing::Test {
 protected:
  StairsTest();

  template <class Work>
  void edit(const Work& work) {
    std::optional<Transaction> transaction;
    if (!document.undoStack().isTransactionOpen()) transaction.emplace(&document, "edit");
    work();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 0) << "something was left to do";
    if (transaction) {
      EXPECT_EQ(transaction->commit(), TransactionStatus::Committed);
    }
  }

  Level& level(double elevation);
  StairsType& type(double maxRiserHeight);
  StairsElement& stairsBetween(const Level& base, const Level& top);
  TestComponent& run(StairsElement& stairs, double bottom, double top);
  LandingSpan& landing(StairsElement& stairs, double elevation);
  bool hasWarning(ElementId id, int type) const;

  ADocument document;
  Level* ground = nullptr;
  Level* upper = nullptr;
  StairsType* standard = nullptr;
};

// "17 risers of 0.588235 over 10"
inline std::string risersOf(const StairsElement& stairs) {
  char text[80];
  std::snprintf(text, sizeof text, "%d risers of %g over %g", stairs.getDesiredNumberOfRisers(),
                stairs.getActualRiserHeight(), stairs.getStairsHeight());
  return text;
}
