// A house of two storeys gets a stairs of two flights with a landing between them: the whole road, from loading the
// module to a drawing. Writes stairs.adb, plan.svg and view.svg into the folder that it is given.
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "Lumora/GRep.h"
#include "Lumora/SvgDrawing.h"
#include "Tarvek/DllStatics.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"
#include "frame/ModuleEntry.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace {

constexpr double metre = 1 / metresPerFoot;  // documents measure in feet

void print(const char* when, const ADocument& document, const StairsElement& stairs) {
  std::printf("%-28s %6.3f m  %2d risers of %5.1f mm  %2d treads of %5.1f mm  %zu failures\n", when,
              stairs.getStairsHeight() / metre, stairs.getActualNumberOfRisers(),
              stairs.getActualRiserHeight() / metre * 1000, stairs.getTotalNumberOfTreads(),
              stairs.getActualTreadDepth() / metre * 1000, document.reportedFailures().size());
  for (const auto& failure : document.reportedFailures())
    std::printf("    %s\n", failure->getDescriptionText().c_str());
}

void addLoop(GRep& drawing, const CurveLoop* loop) {
  if (!loop) return;
  for (const auto& curve : loop->getCurveArray()) drawing.attachSubNode(curve->copy());
}

// Boundaries, risers and the walking path of all runs and landings.
GRep drawLines(const ADocument& document, const StairsElement& stairs) {
  GRep drawing;
  for (ElementId id : stairs.getStairsRuns()) {
    const auto* run = document.get<StairsRun>(id);
    for (const CurveLoop* loop : {run->getLeftBoundary3D(), run->getRightBoundary3D(), run->getRunPath3D()})
      addLoop(drawing, loop);
    for (const CurveLoop* riser : run->getOrderedRiserCurvesRef()) addLoop(drawing, riser);
  }
  for (ElementId id : stairs.getStairsLandings()) {
    const auto* landing = document.get<StairsLanding>(id);
    addLoop(drawing, landing->getBoundaryCurvesRef());
    addLoop(drawing, landing->getLandingPath());
  }
  return drawing;
}

}  // namespace

int main(int argc, char** argv) {
  DllMain(nullptr, DllStatics::ProcessAttach, nullptr);
  {
    const std::filesystem::path folder = argc > 1 ? argv[1] : "out";
    std::filesystem::create_directories(folder);

    // A metric document with two levels. Whatever changes a document stands in a transaction.
    ADocument document(DisplayUnitSystem::Metric);
    ElementId ground, upper;
    {
      Transaction transaction(&document, "Levels");
      ground = document.addElement(makeOwner<Level>(&document, 0.));
      upper = document.addElement(makeOwner<Level>(&document, 3 * metre));
      transaction.commit();
    }

    // The scope makes the stairs, with the default types, and keeps it open for its parts.
    StairsEditScope scope(&document, "Stairs");
    const ElementId stairsId = scope.start(ground, upper);
    auto* stairs = document.get<StairsElement>(stairsId);
    {
      Transaction transaction(&document, "Flights");
      const double tread = stairs->getActualTreadDepth(), riser = stairs->getActualRiserHeight();
      const GLine up({0, 0, 0}, {7 * tread, 0, 0});
      const double half = 8 * riser;  // where the first flight ends
      const GLine back({7 * tread, 1.2 * metre, half}, {-tread, 1.2 * metre, half});
      const auto centred = StairsRunLocationPathJustification::Center;
      const StairsRun* first = StairsRun::createStraightRun(&document, stairsId, &up, centred);
      const StairsRun* second = StairsRun::createStraightRun(&document, stairsId, &back, centred);
      StairsLanding::createAutomaticLanding(&document, first->getId(), second->getId());
      transaction.commit();
    }
    print("as made", document, *stairs);

    // Change one thing, and what hangs on it follows.
    {
      Transaction transaction(&document, "Deeper treads");
      stairs->setActualTreadDepth(0.3 * metre);
      transaction.commit();
    }
    print("with deeper treads", document, *stairs);
    scope.commit();
    {
      Transaction transaction(&document, "Lower storey");
      document.get<Level>(upper)->setElevation(2.95 * metre);
      transaction.commit();
    }
    print("with a lower storey", document, *stairs);

    // Saved and loaded it is the same stairs.
    document.save(folder / "stairs.adb");
    const std::unique_ptr<ADocument> loaded = ADocument::load(folder / "stairs.adb");
    const auto* sameStairs = loaded->get<StairsElement>(stairsId);
    print("saved and loaded", *loaded, *sameStairs);

    const GRep drawing = drawLines(*loaded, *sameStairs);
    std::ofstream(folder / "plan.svg") << drawSvg(drawing, planView);
    std::ofstream(folder / "view.svg") << drawSvg(drawing, axonometricView);
    std::printf("Drawings: %s and view.svg\n", (folder / "plan.svg").c_str());
  }
  DllMain(nullptr, DllStatics::ProcessDetach, nullptr);
}
