// A house of three storeys gets a stairs of two flights with stringers and railings: the whole road, from loading the
// module to the drawings. Writes the document and its pictures into the folder that it is given.
#include "Example.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/Level.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRun.h"

static void print(const char* when, const StairsElement& stairs) {
  std::printf("%-24s %6.3f m  %2d risers of %5.1f mm  %2d treads of %5.1f mm\n", when, stairs.getStairsHeight() / metre,
              stairs.getActualNumberOfRisers(), stairs.getActualRiserHeight() / metre * 1000,
              stairs.getTotalNumberOfTreads(), stairs.getActualTreadDepth() / metre * 1000);
}

int main(int argc, char** argv) {
  const LoadedModule module;
  const std::filesystem::path folder = argc > 1 ? argv[1] : "out";

  ADocument document(DisplayUnitSystem::Metric);
  std::vector<ElementId> levels, plans;
  ElementId section, overview;
  edit(document, "House", [&] {
    addProjectStandards(document);
    for (const double elevation : {0, 3, 6}) {
      levels.push_back(add<Level>(document, elevation * metre).getId());
      plans.push_back(add<DBViewPlan>(document, levels.back()).getId());
    }
    section = add<DBViewSection>(document, XYZ(0, 0.05 * metre, 0), XYZ(0, 1, 0)).getId();
    overview = add<DBView3d>(document, XYZ(1, 1.6, -0.9)).getId();
    for (DBView* view : document.all<DBView>()) view->setViewScale(1. / 50);
  });

  // The scope makes the stairs, with the default types, and keeps it open for its runs and landings. They get their
  // stringers at once; the railings, and the path in each plan, come when the scope is committed.
  StairsEditScope scope(&document, "Stairs");
  StairsElement& stairs = *document.get<StairsElement>(scope.start(levels[0], levels[1]));
  edit(document, "Flights", [&] {
    const double tread = stairs.getActualTreadDepth(), foot = stairs.getStairsBottomElevation();
    const double half = foot + 8 * stairs.getActualRiserHeight();
    const GLine up({0, 0, foot}, {7 * tread, 0, foot}),
        back({7 * tread, 1.4 * metre, half}, {-tread, 1.4 * metre, half});
    const auto centred = StairsRunLocationPathJustification::Center;
    const StairsRun* first = StairsRun::createStraightRun(&document, stairs.getId(), &up, centred);
    const StairsRun* second = StairsRun::createStraightRun(&document, stairs.getId(), &back, centred);
    StairsLanding::createAutomaticLanding(&document, first->getId(), second->getId());
  });
  if (!finish(document, scope)) return 1;
  print("as made", stairs);

  // Change one thing, and what hangs on it follows.
  edit(document, "Deeper treads", [&] { stairs.setActualTreadDepth(0.3 * metre); });
  print("with deeper treads", stairs);
  edit(document, "Lower storeys", [&] {
    for (const int i : {1, 2}) document.get<Level>(levels[i])->setElevation(i * 2.95 * metre);
  });
  print("with lower storeys", stairs);
  edit(document, "Shallow treads", [&] { stairs.setActualTreadDepth(0.2 * metre); });
  print("with shallow treads", stairs);
  document.undo();
  print("after undoing that", stairs);

  // The next storey is as high, so the same stairs serves it, with its railings.
  edit(document, "Up to the top", [&] { MultistoryStairs::create(&stairs)->connectLevels({levels[2]}); });
  edit(document, "Numbers", [&] {
    for (ElementId run : stairs.getStairsRuns()) {
      NumberSystem& numbers =
          *NumberSystem::create(&document, plans[0], HostOrLinkElementId(run),
                                StairsNumberSystemReferenceOption::RightQuarter, HostOrLinkElementId(levels[0]));
      numbers.setNumberDisplayRule(NumberSystemDisplayRule::Even);
      numbers.setNumberSize(0.0018 * metre);
    }
    tidyUp(document);
  });

  // Saved and loaded it is the same house.
  std::filesystem::create_directories(folder);
  document.save(folder / "house.adb");
  const std::unique_ptr<ADocument> loaded = ADocument::load(folder / "house.adb");
  print("saved and loaded", *loaded->get<StairsElement>(stairs.getId()));
  for (std::size_t i = 0; i < plans.size(); ++i)
    draw(*loaded->get<DBView>(plans[i]), folder / ("plan" + std::to_string(i) + ".svg"));
  draw(*loaded->get<DBView>(section), folder / "section.svg");
  draw(*loaded->get<DBView>(overview), folder / "house.svg");
}
