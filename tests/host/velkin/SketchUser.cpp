/*
 * Implements the element, the curve data and the square that the sketch tests share. SketchUser
 * hands out a helper, through which the sketch asks its user which curves are allowed, what to
 * write on them and whether the shape is valid. SquareOnLevel builds the document in its
 * constructor and leaves it regenerated, so a test begins with nothing pending. The free functions
 * turn a sketch into text that can be compared.
 */
#include "host/velkin/SketchUser.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(SketchUser, 1, makeADDEntry("sketchId", &Self::sketchId))
RUNTIME_CLASS_IMPL(NumberOnCurve, 1, makeADDEntry("number", &Self::number),
                   makeADDEntry("curveBefore", &Self::curveBefore))

namespace {
constexpr POD_DoNotUse_FailureDefinitionId tooFewCurves{"{5DFA1B0C-2F3E-4B1A-9C57-0B7E2B8D1E01}"};

class SketchUserHelper : public SketchHelper {
 public:
  using SketchHelper::SketchHelper;
  // The cast relies on the helper being made for a SketchUser only, as getSketchHelper does.
  ElementId getSketchId(int) const override { return static_cast<const SketchUser*>(getElement())->sketchId; }
  void updateCurveAuxData(const UserElemCurveDataAccess& access) const override {
    access.setUserData(makeOwner<NumberOnCurve>(7));
  }
  // A curve without bounds is ruled out; for others Maybe leaves the decision to the caller.
  TrueFalseMaybe::Enum allowCurveType_SH_impl(ElementId, CurveType, bool isBound, ResourceId*) const override {
    return isBound ? TrueFalseMaybe::Maybe : TrueFalseMaybe::False;
  }
  // Sets the failure id only when it also returns an error.
  Err validateSketch(const Sketch& sketch, Arr<GeomRef>*, FailureDefinitionId* failure) const override {
    if (sketch.getAllElements().size() >= 3) return ErrCode::ok;
    *failure = tooFewCurves;
    return ErrCode::failed;
  }
};
}  // namespace

SketchHelper* SketchUser::getSketchHelper() { return keepHelper<SketchUserHelper>(); }

void SketchUser::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                    ElementIdSet* weak) const {
  // Makes the user go when its sketch is deleted. The caller may pass null for a set it does not
  // want.
  if (strong) strong->insert(sketchId);
  Element::addDeletionParents(args, strong, sets, weak);
}

Owner<UserElemCurveData> NumberOnCurve::copy() const {
  // The added 100 shows a test that the copy was made here and made once: 1 becomes 101. The count
  // of moves starts again at 0, and curveBefore still holds the old id, which whoever copies the
  // elements has to map.
  auto copy = makeOwner<NumberOnCurve>(number + 100);
  copy->curveBefore = curveBefore;
  return copy;
}

SquareOnLevel::SquareOnLevel() {
  level = document.get<Level>(document.addElement(makeOwner<Level>(&document, 0., "Ground")));
  user = document.get<SketchUser>(document.addElement(makeOwner<SketchUser>(&document)));
  sketch = createSketch(&document, newOnDatumPlaneRef(*level));
  // Sketch and user must know each other before curves are added, since the user's helper finds
  // the sketch by this id.
  sketch->setUserId(user->getId());
  user->sketchId = sketch->getId();
  const XYZ corners[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
  // The remainder closes the square: side 3 runs from corner 3 to corner 0.
  for (int i = 0; i < 4; ++i) addCurve(makeOwner<GLine>(corners[i], corners[(i + 1) % 4]));
  EXPECT_EQ(autoJoin(&document, false, sketch->getAllElements()), ErrCode::ok);
  regenerate();
}

// The document has to take the curve first, because the sketch accepts it by id. The curve is not
// joined to others, even where ends meet.
CurveElem* SquareOnLevel::addCurve(Owner<GCurve> curve) {
  const ElementId id = document.addElement(
      makeOwner<CurveElem>(&document, std::move(curve), sketch->getId(), sketch->getSketchPlaneId()));
  EXPECT_TRUE(sketch->addCurveElem(id));
  return document.get<CurveElem>(id);
}

int SquareOnLevel::regenerate() {
  EXPECT_EQ(document.regenerate(), ErrCode::ok);
  // Counted before the second regenerate below, whose trace must show 0 rounds and so no longer
  // tells about this run.
  int runs = 0;
  for (const RegenTrace::Entry& entry : document.regeneration().trace().entries)
    runs +=
        entry.event == RegenTrace::Event::Ran && entry.changed && entry.atom == Atom(AtomKind::sketch, sketch->getId());
  EXPECT_TRUE(document.regeneration().findStaleElements().empty());
  document.regenerate();
  EXPECT_EQ(document.regeneration().trace().rounds, 0) << document.regeneration().trace().toText();
  return runs;
}

Trf shift(const XYZ& vector) {
  Trf trf;
  trf.setToTranslation(vector);
  return trf;
}

std::string shapeOf(const Sketch& sketch) {
  std::string text;
  for (ElementId id : sketch.getAllElements()) {
    for (const XYZ& end : sketch.getCurveElem(id)->getGeomCurve()->getEnds()) {
      char point[80];
      // Adding 0. turns a negative zero into a plain one, which would otherwise print as -0 and
      // spoil the comparison.
      std::snprintf(point, sizeof(point), "%g,%g,%g ", end.x + 0., end.y + 0., end.z + 0.);
      text += point;
    }
    // Replaces the space after the last point.
    text.back() = '\n';
  }
  OwnerArr<CurveLoop> loops;
  sketch.getCurveLoops(loops);
  return text + std::to_string(loops.size()) + " loops";
}
