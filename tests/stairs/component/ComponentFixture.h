#pragma once
#include <gtest/gtest.h>

#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"
#include "fixtures/Loops.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"

inline constexpr double treadDepth = 1;

// A document with one stairs, whose risers are 0.5 high and whose treads are 1 deep.
class ComponentTest : public testing::Test {
 protected:
  ComponentTest();

  // Adds an element in the open transaction.
  template <class T, class... Args>
  T& add(Args&&... args) {
    auto owned = makeOwner<T>(&document, std::forward<Args>(args)...);
    T& added = *owned;
    document.addElement(std::move(owned));
    return added;
  }
  StairsElement& addStairs();
  // A straight run of width 4 that climbs along +Y from a point. It is laid out, but not regenerated.
  StairsRun& run(const XYZ& start, int numRisers);
  // A sketched landing, with its shape but without joins.
  StairsLanding& landing(double height, const CurveLoop& outline);
  StairsLanding& landing(double height, std::vector<XYZ> corners) {
    return landing(height, closedPolyline(std::move(corners)));
  }
  // 4 by 4, with its front side against the top of the run.
  StairsLanding& landingAbove(const StairsRun& run, double gap = 0);
  // From the end of the one to the start of the other; regenerated.
  StairsLanding& automaticLanding(StairsRun& lower, StairsRun& upper);

  // Regenerates without making or checking joins.
  void shape();
  // Also between the riser lines, until the next regeneration.
  void lift(StairsLanding& landing, double height);
  // Sideways, and nothing follows.
  void displace(StairsRun& run);

  // Of the open transaction.
  std::vector<const FailureMessage*> failures() { return FailuresAccessor(document).getFailureMessages(); }
  int numFailures() { return static_cast<int>(failures().size()); }
  bool hasFailure(const FailureDefinitionId& id) {
    return std::ranges::any_of(failures(), [&](const auto* f) { return f->getFailureDefinitionId() == id; });
  }

  ADocument document;
  Transaction transaction{&document, "stairs"};
  StairsRunType* runType;
  StairsLandingType* landingType;
  StairsType* stairsType;
  Level* ground;
  StairsElement* stairs;
};

// "5-7 7-5": own and peer id of each join.
std::string joinsOf(const StairsRunAndLanding& component);
