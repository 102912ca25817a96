#include <memory>

#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/MoveHelper.h"
#include "Velkin/Controls.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/PasteToLevel.h"
#include "Velkin/Sketch.h"
#include "designs/changes/StairsParts.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/support/StairsSupportType.h"

// What one flight, landing or support has of its own, and what is done to the whole stairs.

namespace {

template <class T>
MaybeChange changeValueOf(const Situation& situation) {
  const auto [part, choice] = choosePart<T>(situation);
  return changeAnyValue(part, choice);
}

// The system makes supports anew when they come back.
auto findAgain(const StairsSupport& support) {
  return [host = support.getHostCompId(), tag = support.getHostRefCrvTag()](ADocument& document) {
    const auto* part = document.get<StairsRunAndLanding>(host);
    const StairsSupport* found = part ? part->getSupportFromTag(tag) : nullptr;
    return found ? document.get<StairsSupport>(found->getId()) : nullptr;
  };
}

MaybeChange changeValueOfSupport(const Situation& situation) {
  const auto [support, choice] = choosePart<StairsSupport>(situation);
  return support ? changeAnyValue(support, choice, findAgain(*support)) : MaybeChange();
}

MaybeChange changeValueOfStairs(const Situation& situation) {
  return changeAnyValue(theStairs(situation), situation.choice);
}

// In a plan.
template <class T>
MaybeChange changeValueOfAnnotation(const Situation& situation) {
  return changeAnyValue(lastOf<T>(situation.document), situation.choice);
}

// -- Types

template <class T>
ElementId findOther(const ADocument& document, ElementId present) {
  for (const T* type : document.all<T>())
    if (type->getId() != present) return type->getId();
  return present;
}

MaybeChange exchangeTypesOfParts(const Situation& situation) {
  return exchangeType<StairsType>(theStairs(situation), [](StairsType& type) {
    type.setRunTypeId(findOther<StairsRunType>(*type.getDocument(), type.getRunTypeId()));
    type.setLandingTypeId(findOther<StairsLandingType>(*type.getDocument(), type.getLandingTypeId()));
  });
}

Change::Work onSupport(const StairsSupport& support, const WorkOn<StairsSupport>& work) {
  return [=, find = findAgain(support)](ADocument& document) {
    StairsSupport* found = find(document);
    if (!found) throw RefusedDesign("it is gone");
    work(*found);
  };
}

MaybeChange exchangeTypeOfSupport(const Situation& situation) {
  const auto* support = choosePart<StairsSupport>(situation).first;
  if (!support || support->getIsTypeOverridden()) return {};
  const auto exchange = [](StairsSupport& it) {
    ADocument& document = *it.getDocument();
    auto* type = document.get<StairsSupportType>(
        document.addSymbol(document.get<ElementType>(it.getTypeId())->createIdenticalSymbol()));
    type->postDocAdd();
    type->setTotalDepth(type->getTotalDepth() * 1.2);
    const double inset = it.getHorizontalOffset();
    it.setIsTypeOverridden(true);
    it.setHorizontalOffset(inset);
    refuseOn(it.changeTypeId(type->getId()));
  };
  return Change{onSupport(*support, exchange),
                onSupport(*support, [](StairsSupport& it) { it.setIsTypeOverridden(false); })};
}

MaybeChange raiseSupport(const Situation& situation) {
  const auto* support = choosePart<StairsSupport>(situation).first;
  if (!support || !support->isSideSupport()) return {};
  const auto raise = [&, present = support->getVerticalOffset()](double by) {
    return onSupport(*support, [=](StairsSupport& it) { it.setVerticalOffset(present + by); });
  };
  return Change{raise(0.1), raise(0)};
}

// -- Handles

// Along its arrow or its run; a leg of a winder aside.
XYZ findWayOf(const Pick& handle, StairsRun& run) {
  ShapeHandleControlData control;
  XYZ way;
  run.getMoveHelper()->getShapeHandleControlDataImpl(run.getDocument(), nullptr, handle, control);
  if (control.arrow != XYZ()) return asUnitOrZero(control.arrow);
  return run.getMoveHelper()->getSpecialAllowedDir(&handle, way, nullptr, nullptr) == ErrCode::ok ? way
                                                                                                  : XYZ(0.6, 0.8, 0);
}

// By a tread. A spiral comes back but for a hair, for its arrows turn with it. A storey that is edited begins where its
// lowest flight does from then on, which cannot be drawn down again.
MaybeChange dragHandleOfFlight(const Situation& situation) {
  const auto [run, choice] = choosePart<StairsRun>(situation);
  if (!run || !run->isCommonRun() || run->isSpiralRun() || theStairs(situation)->getMultistoryStairsId().isValid())
    return {};
  crs::Set<Pick> handles;
  run->getCommonRunCell()->getPicks4KnownShapeHandleCtrls(handles);
  const auto drag = [handle = handles[choice % handles.count()]](double treads) {
    return [=](StairsRun& it) {
      const XYZ way = findWayOf(handle, it) * (treads * it.getActualTreadDepth());
      refuseOn(transformPick(*it.getDocument(), handle, {.origin = way}));
    };
  };
  return change<StairsRun>(run, drag(1), drag(-1));
}

// -- Drawn lines

std::vector<ElementId> findLines(const Sketch& sketch, StairsCurveData::Type kind) {
  std::vector<ElementId> lines;
  for (const ElementId id : sketch.getAllElements()) {
    const auto& line = *sketch.getOther<CurveElem>(id);
    if (StairsCurveData::getStairsCurveType(line) == kind && as<GLine>(line.getGeomCurve())) lines.push_back(id);
  }
  return lines;
}

void editSketch(ADocument& document, ElementId id, const std::function<void(Sketch&)>& work) {
  Sketch& sketch = *document.get<Sketch>(id);
  sketch.startEditing();
  work(sketch);
  refuseOn(sketch.finishEditing());
}

// One side outwards or inwards, with the risers that end on it. Those that end at its corners follow it by themselves.
MaybeChange dragSideOfFlight(const Situation& situation) {
  const auto [run, choice] = choosePart<StairsRun>(situation);
  if (!run || !run->isSketchedRun()) return {};
  const ElementId sketchId = run->getSketchId();
  const std::vector<ElementId> sides = findLines(*situation.document.get<Sketch>(sketchId), StairsCurveData::Boundary);
  if (sides.empty()) return {};
  const ElementId side = sides[static_cast<std::size_t>(choice) % sides.size()];
  const auto [left, right] = run->getStartRiser2D()->getEnds();
  return shift(asUnitOrZero(right - left) * 0.1, [=](ADocument& document, const Trf& by) {
    editSketch(document, sketchId, [&](Sketch& sketch) {
      const Owner<GCurve> line = document.get<CurveElem>(side)->getGeomCurve()->copy();
      const XYZ along = line->unitTangent(0, true), aside = by.origin - along * vecDot(by.origin, along);
      for (const ElementId riser : findLines(sketch, StairsCurveData::Riser)) {
        auto ends = document.get<CurveElem>(riser)->getGeomCurve()->getEnds();
        for (XYZ& end : ends)
          if (line->closestPoint(end, false).distance < 1e-3 &&
              std::ranges::none_of(line->getEnds(),
                                   [&](const XYZ& corner) { return vecLength2d(corner - end) < 1e-3; }))
            end += aside;
        CDUtil::setLineEnds(*document.get<CurveElem>(riser), ends[0], ends[1]);
      }
      refuseOn(transformElements(document, {side}, by));
    });
  });
}

// The support along a side lies level, and a little higher.
MaybeChange levelDrawnSide(const Situation& situation) {
  const auto [run, choice] = choosePart<StairsRun>(situation);
  if (!run || !run->isSketchedRun()) return {};
  const auto sides = findLines(*situation.document.get<Sketch>(run->getSketchId()), StairsCurveData::Boundary);
  if (sides.empty()) return {};
  const ElementId side = sides[static_cast<std::size_t>(choice) % sides.size()];
  int slope = SketchedCurveSlopeOption::Auto;
  double height = 0;
  run->getStringerCurveOverride(side, &slope, &height);
  const auto give = [=](int itsSlope, double itsHeight) {
    return [=](StairsRun& it) { it.getSketchedRunCellFW()->setStringerCurveOverride(side, itsSlope, itsHeight); };
  };
  return change<StairsRun>(run, give(SketchedCurveSlopeOption::Flat, height + 0.1), give(slope, height));
}

// At which no flight ends.
MaybeChange dragCornerOfLanding(const Situation& situation) {
  const auto [landing, choice] = choosePart<StairsLanding>(situation);
  if (!landing || !landing->isSketchedLanding()) return {};
  const auto isFree = [&](const XYZ& corner) {
    return std::ranges::none_of(situation.document.all<StairsRun>(), [&](const StairsRun* run) {
      return vecLength2d(run->getStartRiser2D()->closestPoint(corner, false).point - corner) < 0.1 ||
             vecLength2d(run->getEndRiser2D()->closestPoint(corner, false).point - corner) < 0.1;
    });
  };
  const ElementId sketchId = landing->getSketchId();
  std::vector<ElementId> lines = findLines(*situation.document.get<Sketch>(sketchId), StairsCurveData::Boundary);
  std::erase_if(
      lines, [&](ElementId id) { return !isFree(situation.document.get<CurveElem>(id)->getGeomCurve()->getEnd(1)); });
  if (lines.empty()) return {};
  const ElementId line = lines[static_cast<std::size_t>(choice) % lines.size()];
  const auto [from, to] = situation.document.get<CurveElem>(line)->getGeomCurve()->getEnds();
  return shift((to - from) * 0.1, [=](ADocument& document, const Trf& by) {
    editSketch(document, sketchId, [&](Sketch&) {
      auto& drawn = *document.get<CurveElem>(line);
      const auto [start, corner] = drawn.getGeomCurve()->getEnds();
      CDUtil::setLineEnds(drawn, start, corner + by.origin);
    });
  });
}

MaybeChange convertLanding(const Situation& situation) {
  const auto* landing = choosePart<StairsLanding>(situation).first;
  if (!landing || landing->isSketchedLanding()) return {};
  return change<StairsLanding>(landing, [](StairsLanding& it) { refuseOn(it.convertToSketched(it.getDocument())); });
}

// By new lines in the same place.
MaybeChange redrawLanding(const Situation& situation) {
  const auto* landing = choosePart<StairsLanding>(situation).first;
  if (!landing || !landing->isSketchedLanding()) return {};
  return change<StairsLanding>(landing, [](StairsLanding& it) {
    const Owner<CurveLoop> outline = it.getBoundaryCurvesRaw();
    it.setSketchedLandingBoundaryAndPath(it.getDocument(), outline.get(), it.getLandingPath());
  });
}

// -- The whole stairs

MaybeChange transformAll(const Situation& situation, const Trf& there, const Trf& back) {
  const auto* stairs = theStairs(situation);
  if (!stairs) return {};
  const ElementId tower = stairs->getMultistoryStairsId(), picked = tower.isValid() ? tower : stairs->getId();
  const auto move = [=](const Trf& by) {
    return [=](ADocument& document) { refuseOn(transformElements(document, {picked}, by)); };
  };
  return Change{move(there), move(back)};
}

// A storey that is edited next begins where its lowest flight does from then on.
MaybeChange turnFlightUpsideDown(const Situation& situation) {
  if (const auto* stairs = theStairs(situation); !stairs || stairs->getMultistoryStairsId().isValid()) return {};
  const auto flip = [](StairsRun& run) { run.flip(); };
  return change<StairsRun>(choosePart<StairsRun>(situation).first, flip, flip);
}

MaybeChange turnAll(const Situation& situation) {
  Trf there, back;
  there.setToRotationAtPoint({3, 4, 0}, zAxis, 0.6);
  back.setToRotationAtPoint({3, 4, 0}, zAxis, -0.6);
  return transformAll(situation, there, back);
}

MaybeChange mirrorAll(const Situation& situation) {
  Trf mirror;
  mirror.setToMirror({5, 0, 0}, {1, 0, 0});
  return transformAll(situation, mirror, mirror);
}

MaybeChange copyBeside(ElementId original, const XYZ& way) {
  const auto copy = std::make_shared<ElementId>();
  return Change{[=](ADocument& document) {
                  crs::Map<ElementId, ElementId> copies;
                  refuseOn(pasteElements(&document, {original}, {.origin = way}, copies));
                  *copy = copies[original];
                },
                [=](ADocument& document) {
                  if (!deletePicks(document, {Pick(*copy)})) throw RefusedDesign("it stays");
                }};
}

MaybeChange copyUpstairs(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  if (!stairs || stairs->getMultistoryStairsId().isValid() || stairs->getMultistoryUpToLevelId().isValid()) return {};
  const auto copy = std::make_shared<ElementId>();
  return Change{[=, id = stairs->getId(), lower = stairs->getBaseLevelId()](ADocument& document) {
                  crs::Map<ElementId, ElementId> copies;
                  refuseOn(pasteElementsToLevel(&document, {id}, lower, document.all<Level>()[1]->getId(), copies));
                  *copy = copies[id];
                },
                [=](ADocument& document) {
                  if (!deletePicks(document, {Pick(*copy)})) throw RefusedDesign("it stays");
                }};
}

// Beside its other copies, too.
MaybeChange copyStairs(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  if (!stairs || stairs->getMultistoryStairsId().isValid()) return {};
  return copyBeside(stairs->getId(), {70. * situation.document.all<StairsElement>().count(), 0, 0});
}

MaybeChange copyFlight(const Situation& situation) {
  const auto* run = choosePart<StairsRun>(situation).first;
  return run ? copyBeside(run->getId(), {70, 0, 0}) : MaybeChange();
}

// -- Levels

// As older stairs do, with one more level for the top, where no copy stands in the way.
MaybeChange repeatUpwards(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  if (!stairs || stairs->getMultistoryStairsId().isValid() || stairs->getMultistoryUpToLevelId().isValid() ||
      situation.document.all<StairsElement>().count() > 1)
    return {};
  const auto top = std::make_shared<ElementId>();
  return change<StairsElement>(
      stairs,
      [=](StairsElement& it) {
        const double elevation = it.getStairsTopElevation() + it.getStairsHeight();
        *top = it.getDocument()->addElement(makeOwner<Level>(it.getDocument(), elevation));
        it.setMultistoryUpToLevelId(*top);
      },
      [=](StairsElement& it) { it.getDocument()->deleteElementAndChildren(*top); });
}

MaybeChange fixHeight(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  if (!stairs || !stairs->getTopLevelId().isValid() || stairs->getMultistoryStairsId().isValid()) return {};
  return change<StairsElement>(
      stairs,
      [](StairsElement& it) {
        it.setTopLevelId({});
        it.setStairsHeightForAPI(it.getStairsHeight() + 0.3);
      },
      [level = stairs->getTopLevelId(), offset = stairs->getTopLevelOffset()](StairsElement& it) {
        it.setTopLevelId(level);
        it.setTopLevelOffset(offset);
      });
}

// As far above the floor as a level that is put between the two.
MaybeChange beginOnOtherLevel(const Situation& situation) {
  const auto* stairs = theStairs(situation);
  if (!stairs || stairs->getMultistoryStairsId().isValid()) return {};
  const auto between = std::make_shared<ElementId>();
  const double elevation = situation.document.get<Level>(stairs->getBaseLevelId())->getElevation() + 1;
  return change<StairsElement>(
      stairs,
      [=](StairsElement& it) {
        *between = it.getDocument()->addElement(makeOwner<Level>(it.getDocument(), elevation));
        it.setBaseLevelId(*between);
      },
      [=, level = stairs->getBaseLevelId()](StairsElement& it) {
        it.setBaseLevelId(level);
        it.getDocument()->deleteElementAndChildren(*between);
      });
}

}  // namespace

std::vector<ChangeKind> partChanges() {
  using enum ChangeKind::Company;
  return {
      // Elevations among them mean risers of the present height.
      {.name = "value of a flight",
       .prepare = changeValueOf<StairsRun>,
       .company = LastBackFirst,
       .isInEditMode = true,
       .mayLackRoom = true},
      {.name = "value of a landing",
       .prepare = changeValueOf<StairsLanding>,
       .company = LastBackFirst,
       .isInEditMode = true,
       .mayLackRoom = true},
      {"value of a support", changeValueOfSupport},
      {"value of the stairs", changeValueOfStairs, LastBackFirst},
      {"value of numbers", changeValueOfAnnotation<NumberSystem>},
      {"numbers", deleteLast<NumberSystem>, Alone},
      {"value of a walking line", changeValueOfAnnotation<StairsPathElement>},
      {.name = "types of flights and landings", .prepare = exchangeTypesOfParts, .changesNosings = true},
      {"type of a support", exchangeTypeOfSupport},
      {"height of a support", raiseSupport},
      {.name = "handle of a flight",
       .prepare = dragHandleOfFlight,
       .company = LastBackFirst,
       .isInEditMode = true,
       .mayLackRoom = true},
      {.name = "direction of a flight",
       .prepare = turnFlightUpsideDown,
       .company = LastBackFirst,
       .isInEditMode = true,
       .leavesGaps = true,
       .mayLackRoom = true},
      {"drawn side of a flight", dragSideOfFlight, MovesEnds, true},
      {.name = "slope of a drawn side",
       .prepare = levelDrawnSide,
       .company = LastBackFirst,
       .isInEditMode = true,
       .leavesGaps = true},
      {.name = "drawn corner of a landing",
       .prepare = dragCornerOfLanding,
       .company = MovesEnds,
       .isInEditMode = true,
       .mayLackRoom = true},
      {"lines of a landing", redrawLanding, Alone, true},
      {"kind of landing", convertLanding, Alone, true},
      {"turned stairs", turnAll, LastBackFirst},
      {"mirrored stairs", mirrorAll, LastBackFirst},
      {"copy of the stairs", copyStairs},
      {"copy upstairs", copyUpstairs},
      {.name = "copy of a flight",
       .prepare = copyFlight,
       .company = MovesEnds,
       .isInEditMode = true,
       .leavesGaps = true},
      {"fixed height", fixHeight},
      {"repeated storeys", repeatUpwards},
      {"base level", beginOnOtherLevel, LastBackFirst},
  };
}
