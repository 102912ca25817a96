/*
 * Writes the curves and faces of a stairs and its components into one text, and uses it to find
 * results that an edit left out of date. Each edit in the table is applied to a U-shaped stairs,
 * after which the stairs, its runs and its landing are marked as touched and made again; the text
 * must not change any more. The edits follow one another on the same stairs without being undone,
 * so each starts from what the earlier ones left and their order matters.
 */
#include "Lumora/Annotations.h"
#include "Orbisk/Face.h"
#include "frame/AtomKinds.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/reference/ReferenceFixture.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupportType.h"

namespace {
void append(std::string& text, const CurveLoop* loop) { text += show(loop) + "\n"; }

// All reference curves of the stairs and its components.
std::string showAll(const StairsElement& stairs) {
  std::string text;
  for (const auto* loops : {&stairs.getStairsBndryCurves2d(), &stairs.getStairsRailingPaths()})
    for (const auto& loop : *loops) append(text, loop.get());
  for (const ElementId id : stairs.getStairsRunsAndLandings()) {
    const auto* component = stairs.getOther<StairsRunAndLanding>(id);
    for (const auto& loop : component->getAllSupportPathCurveLoops()) append(text, loop.get());
    if (const auto* run = as<StairsRun>(component)) {
      // Goes up to Count, so a type added before it is covered without a change here.
      for (int type = 0; type < static_cast<int>(StairsRun::RefCurveType::Count); ++type)
        append(text, run->getRefCurveLoop(static_cast<StairsRun::RefCurveType>(type)));
      for (const auto& loops : {run->getOrderedNosingCurvesRef(), run->getOrderedRiserCurvesRef()})
        for (const CurveLoop* loop : loops) append(text, loop);
      for (const auto& loop : run->getAllIntermediateSupportPathCurveLoops()) append(text, loop.get());
      for (const Face* face : run->getTreadTopFaces()) append(text, face->getFirstLoop());
      append(text, run->getOutlineFaceInPlan()->getFirstLoop());
      // Put in as the z of a point, so that show can print it like everything else.
      for (const auto& part : run->getStairsRunInfos()) text += show(XYZ(0, 0, part->m_cutElev));
      text += show(run->getPoints()[0]->position) + show(run->getTopRefFace()->evaluate({0, 0}).point) + "\n";
    } else if (const auto* landing = as<StairsLanding>(component)) {
      append(text, landing->getBoundaryCurvesRef());
      append(text, landing->getLandingPath());
      append(text, landing->getTopFace()->getFirstLoop());
    }
  }
  return text;
}

// An edit outside the edit mode reaches each step that reads what changed: making all anew gives nothing new.
TEST_F(ReferenceTest, NothingIsLeftBehindByAnEdit) {
  build(Shape::UShape);
  // Looks the type up at each use, so no pointer to it is kept from one edit to the next.
  const auto type = [&] { return document->get<StairsType>(stairs().getTypeId()); };
  const struct {
    const char* name;
    std::function<void()> work;
  } edits[] = {
      {"middle supports", [&] { type()->setHasIntermediateSupport(true); }},
      {"more middle supports", [&] { type()->setNumberOfIntermediateSupports(3); }},
      {"raised ground", [&] { stairs().setBaseLevelOffset(0.5); }},
      {"riser count", [&] { stairs().setDesiredNumberOfRisers(22); }},
      {"tread depth", [&] { stairs().setActualTreadDepth(1.1); }},
      {"width of the lower run", [&] { run(0).setActualRunWidth(2.75); }},
      {"width of the upper run", [&] { run(1).setActualRunWidth(3.25); }},
      {"upper run without last riser", [&] { run(1).setEndWithRiser(false); }},
      {"lower run without first riser", [&] { run(0).setBeginWithRiser(false); }},
      {"width of stringers",
       [&] { document->get<StairsSupportType>(type()->getLeftSideSupportTypeId())->setWidth(0.4); }},
      {"nosing", [&] { document->get<StairsRunType>(run(0).getTypeId())->setNosingLength(0.125); }},
      {"thicker treads", [&] { document->get<StairsRunType>(run(0).getTypeId())->setTreadThickness(0.25); }},
      {"top of the upper run", [&] { run(1).setTopElevation(8); }},
  };
  for (const auto& [name, work] : edits) {
    const std::string before = showAll(stairs());
    change(work);
    const std::string after = showAll(stairs());
    // An edit that leaves the text alone would make the comparison further down prove nothing.
    EXPECT_NE(after, before) << name;
    change([&] {
      // Both kinds are marked on all four elements, so that the rebuild does not rest on the
      // dependencies that the edit itself set off.
      for (const ElementId id : {stairsId, runIds[0], runIds[1], landingId})
        for (const int kind : {AtomKind::redoGeometry, StairsComponentAtom::treadRunInfo})
          document->markAtomTouched(kind, id);
    });
    // A difference means that some step reads what was edited but did not run again because of it.
    EXPECT_EQ(showAll(stairs()), after) << name;
  }
}
}  // namespace
