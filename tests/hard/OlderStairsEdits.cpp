/*
 * Random edits of legacy stairs and ramps, which are built from a sketch. A new one gets its type,
 * sketch and element first, then its runs are drawn by StairsSketcher; later edits reopen that
 * sketch and change one line. Both ways open the sketch before changing it and return the result
 * of finish from the command. The table adds the general commands, all outside the stairs mode.
 */
#include "TolvaneDB/MoveElements.h"
#include "fixtures/OlderStairs.h"
#include "frame/BuiltInParameters.h"
#include "hard/Edits.h"
#include "legacy/ramp/Ramp.h"

namespace {

// One straight or curved run, or two with a landing.
void drawRuns(User& user, const Stairs_Legacy& stairs, const StairsSketcher& sketcher) {
  // Dividing by 4 draws the start closer to the origin than other edits do.
  const XYZ start = user.somewhere() / 4, ahead = user.direction(), left = vecCross(zAxis, ahead);
  // The tools draw whole treads; any other length would be corrected by the next change, and tear the corners.
  const double tread = as<Ramp>(&stairs) ? 1 : stairs.getTreadDepth();
  // Three to seven whole treads long.
  const XYZ end = start + ahead * (tread * (3 + user.pick(5))), side = user.oneIn(2) ? left : -left;
  // Shape 0 leaves the single run; the others add a second run. A curved run below ignores the
  // shape.
  const int shape = user.noted(user.pick(4));
  if (user.drawsCurves && user.oneIn(2)) {
    sketcher.run(GArc(start, user.between(4, 8), ahead, side, 0, user.between(0.7, 2)));
    return;
  }
  sketcher.run(GLine(start, end));
  // The width is part of each offset below, so that a landing as deep as the runs fits between
  // them.
  const double width = stairs.getWidth(), gap = user.between(0, 1);
  const auto drawFrom = [&](const XYZ& from, const XYZ& along) {
    sketcher.run(GLine(from, from + along * (4 * tread)));
  };
  if (shape == 1) drawFrom(end + ahead * (width + gap), ahead);
  // With a width of 4 and a gap of 0.5 the second run starts 2.5 ahead and 2.5 aside of the first
  // one's end.
  if (shape == 2) drawFrom(end + (ahead + side) * (width / 2 + gap), side);
  if (shape == 3) drawFrom(end + side * (width + gap), -ahead);
}

template <bool isRamp>
void addOlderStairs(User& user) {
  // Ramps are Stairs_Legacy too, so both versions of this edit share the limit of two.
  user.needsFewerThan<Stairs_Legacy>(2);
  ADocument& document = user.document;
  Level& base = user.some<Level>();
  user.command([&] {
    // Runs before the lookup below, so that there is a default type to find.
    isRamp ? Ramp::addDefaultRampType(&document) : Stairs_Legacy::addDefaultStairsType(&document);
    const ElementId type =
        getSymbolIdMgr(&document)->getDefaultElementTypeId((isRamp ? TypeKinds::ramp : TypeKinds::legacyStairs).group);
    Sketch* sketch = createSketch(&document, base.getOrCreateSketchPlaneId());
    Stairs_Legacy* stairs = isRamp ? createRamp(&document, type, sketch->getId(), base.getId())
                                   : createStairs(&document, type, sketch->getId(), base.getId());
    refuseUnless(stairs);
    // The sketch has to be open before the first run is drawn.
    sketch->startEditing();
    const StairsSketcher sketcher(*stairs);
    drawRuns(user, *stairs, sketcher);
    return sketcher.finish();
  });
}

void editOlderSketch(User& user) {
  Stairs_Legacy& stairs = user.some<Stairs_Legacy>();
  // The line is chosen and its id noted before the sketch opens, so the history names it even when
  // the command fails.
  const ElementId line(user.noted(user.oneOf(stairs.getSketch()->getAllElements()).asInteger64()));
  user.command([&] {
    stairs.getSketch()->startEditing();
    // Kinds 2 and 3 both move the line, so about half the draws do that.
    const int kind = user.noted(user.pick(4));
    if (kind == 0) user.document.deleteElementAndChildren(line);
    // Overrides the stringer on this one line, with a random option and height.
    if (kind == 1) stairs.setStringerCurveOverride(line, user.pick(3), user.step());
    if (kind > 1) refuseOn(transformElements(user.document, {line}, {.origin = user.shift().origin / 4}));
    // Closes the sketch after whichever change was made; a failure here is the command's result.
    return StairsSketcher(stairs).finish();
  });
}

}  // namespace

Edits olderStairsEdits() {
  using enum Edit::Place;
  static const Edit edits[] = {
      {"older stairs", 2, Outside, addOlderStairs<false>},
      {"ramp", 1, Outside, addOlderStairs<true>},
      {"older sketch", 4, Outside, editOlderSketch},
      {"older parameter", 6, Outside, toSome<Stairs_Legacy, enterParameter>},
      {"older type parameter", 10, Outside, toSome<Stairs_Legacy, enterTypeParameter>},
      {"older type", 2, Outside, toSome<Stairs_Legacy, changeType>},
      {"flip older stairs", 2, Outside, [](User& user) { user.some<Stairs_Legacy>().flipStairsOrientation(); }},
      {"move older stairs", 3, Outside, toSome<Stairs_Legacy, moveElement>},
      {"paste older stairs", 2, Outside, pasteSome<Stairs_Legacy, 2>},
      {"delete older stairs", 1, Outside, toSome<Stairs_Legacy, deleteElement>},
  };
  return edits;
}
