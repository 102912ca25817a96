#pragma once
#include <gtest/gtest.h>

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Level.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"

// A run or landing that is nothing but a span of heights.
class TestComponent : public StairsRunAndLanding {
  RUNTIME_CLASS(TestComponent, StairsRunAndLanding)
 public:
  using Kind = StairsComponentType::Enum;
  TestComponent() = default;
  TestComponent(const ControlledDocAccess& access, ElementId stairs, Kind kind, double bottom, double top)
      : StairsRunAndLanding(access, stairs), m_kind(kind), m_bottom(bottom), m_top(top) {}

  StairsComponentType::Enum getStairsComponentType() const override { return static_cast<Kind>(m_kind); }
  double getMinHeight() const override { return m_bottom; }
  double getTopElevation() const override { return m_top; }
  ElementId getSketchId() const override { return m_isSketched ? getId() : invalidElementId; }
  bool isSketchedRun() const override { return m_isSketched; }
  double getActualRunWidth() const override { return m_width; }
  void setSketched(bool on) { setField(m_isSketched, on, AtomKind::element); }
  void setWidth(double width) { setField(m_width, width, AtomKind::parameter, -1151309); }
  void setSpan(double bottom, double top) {
    setField(m_bottom, bottom, AtomKind::element);
    setField(m_top, top, AtomKind::element);
  }
  void flipAbout(double elevation) override { setSpan(2 * elevation - m_top, 2 * elevation - m_bottom); }
  void joinTo(TestComponent& above);

  // Nothing of what real components do.
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override { Element::getDetermRegenSteps(steps); }
  Err finishOrGetParents(Arr<Atom>* parents) override { return Element::finishOrGetParents(parents); }
  void appendElevationSteps(OwnerArr<RegenStep>& steps) const override;
  void appendTreadDepthStep(ElementId neighbour, OwnerArr<RegenStep>& steps) const override;

 private:
  int m_kind = StairsComponentType::Run;
  double m_bottom = 0, m_top = 0, m_width = 3;
  bool m_isSketched = false;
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
  TestComponent& add(StairsElement& stairs, TestComponent::Kind kind, double bottom, double top);
  TestComponent& run(StairsElement& stairs, double bottom, double top) {
    return add(stairs, StairsComponentType::Run, bottom, top);
  }
  TestComponent& landing(StairsElement& stairs, double elevation) {
    return add(stairs, StairsComponentType::Landing, elevation, elevation);
  }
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
