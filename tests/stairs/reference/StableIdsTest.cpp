/*
 * Checks that the ids of stairs geometry stay with the same things through edits, undo, loading,
 * copying, deletion and transforms. The list functions give each curve or face a name that tells
 * its role, and Listing collects name and id in one map. StableIdsTest compares such maps over
 * time: expectStable adds new names to the known ones and holds the old ones to their ids. The
 * move test follows curve middles instead of names. ReferenceStepsTest looks at the regeneration
 * trace to see which steps an edit runs.
 */
#include <random>

#include "Lumora/Annotations.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/GeomStep.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/reference/ReferenceFixture.h"
#include "stairs/run/StairsRunType.h"

namespace {
// What supports, dimensions and railings hold on to: each thing that has an id, by a name that tells what it is.
using Things = std::map<std::string, int>;

std::string joined(const std::string& name, int i) { return name + " " + std::to_string(i); }

// Writes ids into a map owned by the caller, under names that begin with the element, such as
// "component 0: nosing 1". Copies of a Listing fill the same map, which is why it can be passed by
// value.
class Listing {
 public:
  explicit Listing(Things& things, std::string element) : m_things(things), m_element(std::move(element)) {}

  void add(const std::string& name, int id) {
    EXPECT_GE(id, 0) << name << " has no id";
    // A name used twice would hide one of the two ids, so it is a failure and not an overwrite.
    EXPECT_TRUE(m_things.emplace(m_element + ": " + name, id).second) << name << " is there twice";
  }
  void add(const std::string& name, const GCurve* curve) {
    // A missing curve, face or loop is left out of the list, so comparing lists shows that it is
    // gone.
    if (curve) add(name, static_cast<int>(curve->getId()));
  }
  void add(const std::string& name, const Face* face) {
    if (face) add(name, face->getTag());
  }
  void add(const std::string& name, const CurveLoop* loop) {
    if (!loop) return;
    // Curves of a loop are told apart by their position in it, as in "edge of outline 2".
    for (int i = 0; i < loop->numCurves(); ++i) add(joined(name, i), loop->getCurve(i));
  }

 private:
  Things& m_things;
  std::string m_element;
};

void listRun(const StairsRun& run, Listing out) {
  for (int type = 0; type < static_cast<int>(StairsRun::RefCurveType::Count); ++type)
    out.add(joined("reference curve", type), run.getRefCurveLoop(static_cast<StairsRun::RefCurveType>(type)));
  for (int type = 0; type < static_cast<int>(StairsRun::RefFaceType::Count); ++type)
    out.add(joined("reference face", type), run.getRefFace(static_cast<StairsRun::RefFaceType>(type)));
  out.add("left face", run.getLeftRefFace(0));
  out.add("right face", run.getRightRefFace(0));
  out.add("start riser", run.getStartRiser2D());
  out.add("end riser", run.getEndRiser2D());
  out.add("outline", run.getOutlineFaceInPlan());
  out.add("edge of outline", run.getOutlineFaceInPlan()->getFirstLoop());

  // Risers are counted from below; the last one stays the last one when the run grows.
  const Arr<const CurveLoop*> nosings = run.getOrderedNosingCurvesRef(), risers = run.getOrderedRiserCurvesRef();
  const int last = nosings.count() - 1;
  for (int i = 0; i <= last; ++i)
    out.add(i == last ? "last nosing" : joined("nosing", i), nosings[static_cast<std::size_t>(i)]);
  for (int k = 0; k < risers.count(); ++k) {
    // Risers get the number of their nosing. Without its first riser, a run with 8 nosings has k =
    // 0 as "riser 1" and k = 6 as "last riser"; if the last riser is left out too, no riser gets
    // that name.
    const int i = k + !run.getBeginWithRiser();
    out.add(i == last ? "last riser" : joined("riser", i), risers[static_cast<std::size_t>(k)]);
  }
  const Arr<const Face*> treads = run.getTreadTopFaces();
  for (int i = 0; i < treads.count(); ++i) {
    out.add(joined("tread", i), treads[static_cast<std::size_t>(i)]);
    out.add(joined("edge of tread", i), treads[static_cast<std::size_t>(i)]->getFirstLoop());
  }
  for (int side = 0; side < run.getAllSupportPathCurveLoops().count(); ++side)
    out.add(joined("support path", side), run.getAllSupportPathCurveLoops()[static_cast<std::size_t>(side)].get());
  for (int i = 0; i < run.getAllIntermediateSupportPathCurveLoops().count(); ++i)
    out.add(joined("middle support path", i),
            run.getAllIntermediateSupportPathCurveLoops()[static_cast<std::size_t>(i)].get());
}

// Edges are named by the run whose riser they are, or which they follow.
void listLanding(const StairsLanding& landing, const std::function<std::string(ElementId)>& nameOf, Listing out) {
  out.add("top", landing.getTopFace());
  out.add("path", landing.getLandingPath());
  // The two loops are read side by side: curve i of the split boundary tells the connected run,
  // and curve i of the other gives the id.
  const CurveLoop &split = *landing.getSplitBdryCurve(), &edges = *landing.getBoundaryCurvesRef();
  const int n = split.numCurves();
  // Adding n before the modulo keeps the index from going negative when the walk back passes the
  // start of the loop.
  const auto riserAt = [&](int i) {
    return landing.getConnectedRun(static_cast<int>(split.getCurve((i + n) % n)->getId()));
  };
  for (int i = 0; i < n; ++i) {
    // Counts back to the nearest riser, so the name does not depend on where the loop starts. With
    // a riser of component 0 at index 2, edge 4 is "edge 2 after the riser of component 0". If no
    // curve has a run, the walk ends after n steps and the name holds component -1.
    int back = 0;
    while (back < n && !riserAt(i - back).isValid()) ++back;
    out.add("edge " + std::to_string(back) + " after the riser of " + nameOf(riserAt(i - back)), edges.getCurve(i));
  }
}

// Curves are named by the component and the side that they follow.
void listStairs(const StairsElement& stairs, const std::function<std::string(ElementId)>& nameOf, Listing out) {
  // Finds the component curve whose middle lies at the same place in plan; heights are set to 0
  // because the curves may lie at different ones. The name holds component, part and curve. For a
  // run, parts 0 to 3 are left, right, first riser and last riser.
  const auto nameCurve = [&](const GCurve& curve) -> std::string {
    const XYZ middle = atHeight(curve.evaluate(0.5, true), 0);
    for (const ElementId id : stairs.getStairsRunsAndLandings()) {
      const auto* component = stairs.getOther<StairsRunAndLanding>(id);
      Owner<CurveLoop> parts[4];
      if (component->isRun()) {
        component->getLeftAndRightBndryCurves(parts[0], parts[1]);
        component->getFirstAndLastRiserCuves(&parts[2], &parts[3]);
      } else {
        // A landing fills only the first part; the others stay null and are skipped below.
        parts[0] = as<StairsLanding>(component)->getBoundaryCurvesExceptRisers();
      }
      for (int part = 0; part < 4; ++part)
        for (int i = 0; parts[part] && i < parts[part]->numCurves(); ++i)
          if (vecDist(atHeight(parts[part]->getCurve(i)->evaluate(0.5, true), 0), middle) < 1e-6)
            return nameOf(id) + " " + std::to_string(part) + " " + std::to_string(i);
    }
    // Still gives a name with a place in it, so that an unmatched curve shows up in the list.
    return "unknown " + show(curve.getEnd(0));
  };
  for (const auto& path : stairs.getStairsRailingPaths())
    for (const auto& curve : path->getCurveArray()) out.add("railing along " + nameCurve(*curve), curve.get());
  for (const auto& loop : stairs.getStairsBndryCurves2d())
    for (const auto& curve : loop->getCurveArray()) out.add("outline along " + nameCurve(*curve), curve.get());
}

// Compares lists of one stairs at different times, or of a stairs and its copy. Names use the
// component index and not the element id, since a copy's elements have ids of their own.
class StableIdsTest : public ReferenceTest {
 protected:
  // By the place of each component, so that copies can be compared.
  Things list(ElementId stairsId) const {
    const auto& stairs = *document->get<StairsElement>(stairsId);
    const auto nameOf = [&](ElementId id) {
      // Stays -1 for an invalid id, such as that of a landing edge with no riser to count from.
      int index = -1;
      if (id.isValid()) stairs.getComponentIndex(id, &index);
      return joined("component", index);
    };
    Things things;
    listStairs(stairs, nameOf, Listing(things, "stairs"));
    for (const ElementId id : stairs.getStairsRunsAndLandings()) {
      if (const auto* run = document->get<StairsRun>(id)) listRun(*run, Listing(things, nameOf(id)));
      if (const auto* landing = document->get<StairsLanding>(id))
        listLanding(*landing, nameOf, Listing(things, nameOf(id)));
    }
    return things;
  }

  // Goes back from a name to its element in the fixture's own stairs, so it does not serve for
  // names listed from a copy.
  const Element* elementOf(const std::string& thing) const {
    if (thing.starts_with("stairs")) return &stairs();
    ElementId id;
    // The sizeof counts the closing null, 10 in all, which also skips the space after the word;
    // atoi then reads up to the colon, giving 12 for "component 12: top".
    stairs().getComponentId(std::atoi(thing.c_str() + sizeof "component"), &id);
    return document->getElement(id);
  }

  // Everything that was there has its id still, or is gone with it; no id has gone over to something else.
  void expectStable(Things& known, const std::string& after) {
    const Things now = list(stairsId);
    for (const auto& [thing, id] : now) {
      // Known names keep their first id, even while they are gone: if a last riser goes and comes
      // back, it must have its old id again.
      const auto [at, isNew] = known.emplace(thing, id);
      EXPECT_EQ(at->second, id) << thing << " after " << after;
      // Landing paths have ids but are not found by them. The colon in the pattern keeps "support
      // path" and "middle support path" out of this exception.
      const bool isListed = thing.find(": path") == std::string::npos;  // all but the paths of landings
      EXPECT_EQ(elementOf(thing)->getGeometryFromId(id) != nullptr, isListed) << thing << " after " << after;
    }
    // Ids need to be unique only within one element, so the part of the name before the colon
    // belongs to the key. Going through the known things, not just the present ones, also catches
    // an id that passes from a vanished thing to a new one.
    std::map<std::pair<std::string, int>, std::string> owners;
    for (const auto& [thing, id] : known) {
      const auto [at, isNew] = owners.emplace(std::pair(thing.substr(0, thing.find(':')), id), thing);
      EXPECT_TRUE(isNew) << thing << " and " << at->second << " share an id after " << after;
      const Element* element = elementOf(thing);
      // The element itself may have been deleted, and then there is nothing to ask.
      if (element && !now.contains(thing)) {
        EXPECT_FALSE(element->getGeometryFromId(id)) << thing << " is gone after " << after;
      }
    }
  }
};

TEST_F(StableIdsTest, ThroughRandomEdits) {
  build(Shape::UShape);
  Things known = list(stairsId);
  // The fixed seed gives the same edits each time, so a failure can be repeated.
  std::mt19937 random(5);
  // Gives 0 to n - 1. The plain remainder is used because the results of the standard
  // distributions differ between libraries.
  const auto pick = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
  // Hides the member of the same name. The edits capture this pointer by reference, so it must be
  // set again when the document is replaced.
  auto* document = this->document.get();
  // Each edit draws its own value when it runs, from a small range: widths run from 2.5 to 3.5 and
  // riser numbers from 18 to 22. A draw can repeat the present value, so an edit may also change
  // nothing.
  const struct {
    const char* name;
    std::function<void()> work;
  } edits[] = {
      {"another width", [&] { run(pick(2)).setActualRunWidth(2.5 + 0.25 * pick(5)); }},
      {"another tread depth", [&] { stairs().setActualTreadDepth(0.9 + 0.1 * pick(4)); }},
      {"another nosing", [&] { document->get<StairsRunType>(run(0).getTypeId())->setNosingLength(0.05 * pick(4)); }},
      {"a higher or lower end", [&] { run(1).setTopElevation(8 + 0.5 * pick(5)); }},
      {"with or without its last riser", [&] { run(1).setEndWithRiser(!run(1).getEndWithRiser()); }},
      {"with or without its first riser", [&] { run(0).setBeginWithRiser(!run(0).getBeginWithRiser()); }},
      {"another number of risers", [&] { stairs().setDesiredNumberOfRisers(18 + pick(5)); }},
      {"a wider landing",
       [&] {
         landing().getAutomaticLandingCellForWrite()->getRightOffsetsFW()[1] = 0.25 * pick(4);
         // The offset is written straight into the cell, so the landing is marked as touched by
         // hand.
         landing().markAtomTouched(990);
       }},
      {"middle supports",
       [&] {
         auto* type = document->get<StairsType>(stairs().getTypeId());
         type->setHasIntermediateSupport(true);
         type->setNumberOfIntermediateSupports(pick(3));
       }},
  };
  for (int round = 0; round < 25; ++round) {
    const auto& [name, work] = edits[pick(std::size(edits))];
    // Kept for undo, since expectStable adds to the known things.
    const Things before = known;
    openStairs();
    change(work);
    finishStairs();
    expectStable(known, name);
    // Later rounds build on this one and would only repeat its failure.
    if (HasFailure()) return;
    if (pick(4) == 0) {
      document->undo();
      // Names that first came with the undone edit are forgotten, so a later edit may give them
      // other ids.
      known = before;
      expectStable(known, std::string("undoing ") + name);
    }
    if (pick(6) == 0) {
      this->document = ADocument::fromBytes(this->document->toBytes());
      // The old document is gone after the assignment above, and the edits would use a dangling
      // pointer without this.
      document = this->document.get();
      expectStable(known, "loading");
      // The ids were checked as loaded; this makes the stairs regenerate, to see that they are
      // also found again from the loaded state.
      change([&] { stairs().markAtomTouched(1013); });
      expectStable(known, "the first regeneration after loading");
    }
  }
}

TEST_F(StableIdsTest, InACopy) {
  build(Shape::UShape);
  const Things original = list(stairsId);
  crs::Map<ElementId, ElementId> newIds;
  change([&] { copyElementsInPlace(document.get(), {stairsId}, newIds); });
  ASSERT_TRUE(newIds.contains(stairsId));
  // Ids of curves and faces must be equal in the copy, though its elements have new ids.
  EXPECT_EQ(list(newIds[stairsId]), original);
  change([&] { document->markAtomTouched(1013, newIds[stairsId]); });
  EXPECT_EQ(list(newIds[stairsId]), original) << "after a regeneration";
}

TEST_F(StableIdsTest, WhenAnotherRunIsDeleted) {
  build(Shape::OneRun);
  addRun({0, 10, 0}, {7, 10, 0});
  finishStairs();
  Things known = list(stairsId);
  edit([&] { document->deleteElementAndChildren(runIds[0]); });
  finishStairs();
  expectStable(known, "deleting the first run");
  // The known things still include those of the deleted run, so if the new run takes over its
  // component index, its things must have the same ids.
  addRun({0, 20, 0}, {7, 20, 0});
  finishStairs();
  expectStable(known, "adding one in its place");
}

// Every id goes with its curve to the curve's new place.
TEST_F(StableIdsTest, WhenTheStairsIsMovedTurnedOrMirrored) {
  build(Shape::UShape);
  // Maps element and curve id to the curve's middle in space, taken from the geometry steps
  // themselves and so without the names used above.
  const auto listMiddles = [&] {
    std::map<std::pair<ElementId, int>, XYZ> middles;
    for (const ElementId id : {stairsId, runIds[0], runIds[1], landingId})
      for (const auto& step : document->getElement(id)->getGeomSteps().all()) {
        Arr<const GNode*> nodes;
        step->getNonBRepGeomPtrs(nodes);
        for (const GNode* node : nodes)
          if (const auto* curve = as<GCurve>(node))
            middles[{id, static_cast<int>(curve->getId())}] = curve->evaluate(0.5, true);
      }
    return middles;
  };
  // The transforms add up, as each pass starts from where the one before left the stairs. The
  // mirror plane is y = 2, so a middle at y = 0 goes to y = 4.
  Trf move, turn, mirror;
  move.setToTranslation({3, 4, 0});
  turn.setToRotationAtPoint({1, 0, 0}, {0, 0, 1}, pi / 2);
  mirror.setToMirror({1, 2, 0}, {0, 1, 0});
  for (const auto& [name, trf] : {std::pair("moved", &move), {"turned", &turn}, {"mirrored", &mirror}}) {
    const auto before = listMiddles();
    edit([&] {
      // Runs and landing are transformed within one edit, so that they still fit together when the
      // stairs is finished.
      for (const ElementId id : runIds) document->get<StairsRun>(id)->transform_(trf, {}, nullptr);
      landing().transform_(trf, {}, nullptr);
    });
    finishStairs();
    const auto after = listMiddles();
    EXPECT_EQ(after.size(), before.size()) << name;
    // Gathers the curves that are missing or misplaced, so that one failure shows them together.
    // Extra curves are caught by the size check above.
    std::string strayed;
    for (const auto& [key, middle] : before) {
      const auto at = after.find(key);
      const std::string wanted = show(trf->transformPoint(middle)), got = at == after.end() ? "gone" : show(at->second);
      if (got != wanted) strayed += std::to_string(key.first.asInteger64()) + ": " + got + " for " + wanted + "\n";
    }
    EXPECT_EQ(strayed, "") << name;
  }
}

// The classes of reference steps that an edit runs, each once.
class ReferenceStepsTest : public ReferenceTest {
 protected:
  // Does the work in a transaction, regenerates and reads the trace for steps that really ran, as
  // class name and element id. The commit keeps the work, so the next call starts from its result.
  template <class Work>
  std::set<std::string> stepsAfter(const Work& work) {
    Transaction transaction(document.get(), "edit");
    work();
    EXPECT_EQ(document->regenerate(), ErrCode::ok);
    std::set<std::string> steps;
    for (const RegenTrace::Entry& entry : document->regeneration().trace().entries) {
      const std::string name = entry.className;
      if (entry.event == RegenTrace::Event::Ran && name.ends_with("GStep"))
        steps.insert(name + " " + std::to_string(entry.atom.id.asInteger64()));
    }
    transaction.commit();
    return steps;
  }
};

TEST_F(ReferenceStepsTest, SleepWhileTheirLayoutStays) {
  build(Shape::LShape);
  const std::set<std::string> none;
  EXPECT_EQ(stepsAfter([&] { stairs().setTriserNumberBaseIndex(5); }), none);
  EXPECT_EQ(stepsAfter([&] { run(0).setCenterMarkVisible(false); }), none);
  // Setting the width that the run already has must not count as a change.
  EXPECT_EQ(stepsAfter([&] { run(0).setActualRunWidth(run(0).getActualRunWidth()); }), none);
  EXPECT_EQ(stepsAfter([&] { document->addElement(makeOwner<StairsRunType>(document.get())); }), none);

  const std::string upper = " " + std::to_string(runIds[1].asInteger64());
  // A real change of width must wake the layout of this run and the reference step of the stairs,
  // but not the steps of the other run.
  const std::set<std::string> steps = stepsAfter([&] { run(0).setActualRunWidth(2.5); });
  EXPECT_TRUE(steps.contains("StairsRunLayoutGStep " + std::to_string(runIds[0].asInteger64())));
  EXPECT_TRUE(steps.contains("StairsElementRefGStep " + std::to_string(stairsId.asInteger64())));
  EXPECT_FALSE(steps.contains("StairsRunLayoutGStep" + upper));
  EXPECT_FALSE(steps.contains("StairsRunRefGStep" + upper));
}
}  // namespace
