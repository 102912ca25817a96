/*
 * Checks how the paths drawn along a stairs in plan views look, how they react to changes, and
 * which requests they refuse. A typical case changes a type, a run or a path inside edit(), then
 * builds a fresh Drawing from the path's graphics and compares its lengths, arrow tips and texts
 * with values worked out from the runs themselves. Looks are set mostly on the types, so one
 * change to a type reaches the paths that use it. Cases that call setters directly hold a
 * transaction open instead. The WalkingLine cases need no document and run on hand-made curves.
 */
#include "Pintal/TextElementAttributes.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamEditing.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/LeaderStyle.h"
#include "curves/WalkingLine.h"
#include "fixtures/Loops.h"
#include "frame/Categories.h"
#include "frame/DocumentTypes.h"
#include "stairs/annotation/AnnotatedHouse.h"
#include "stairs/annotation/StairsPathType.h"

namespace {

// Drawn lengths are sorted by these ids, so a test can tell the part of a path before the cut from
// the part beyond it.
constexpr ElementId goingUp{-2000130}, goingDown{-2000131}, aboveCut{-2000939};

class StairsPaths : public testing::Test, public AnnotatedHouse {
 protected:
  // Takes the first type with this direction and dereferences the result unchecked, so the
  // document must already hold one.
  StairsPathType& typeOf(StairsPathDirection::Enum direction) {
    return *document.get<StairsPathType>(
        findFirstType<StairsPathType>(&document, TypeKinds::stairsPath,
                                      [=](const auto& type) { return type.getStairsPathDirection() == direction; }));
  }
  void makeAutomatic() {
    edit([&] {
      for (StairsPathElement* path : paths()) path->changeTypeId(typeOf(StairsPathDirection::AutomaticUpDown).getId());
    });
  }
  // Of the open arrows that the types get: where their two wings meet.
  std::vector<XYZ> arrowTipsOf(const StairsPathElement& path) {
    // The drawing without arrowheads comes first, since the wings are found as the difference
    // between the two drawings.
    const Drawing plain(*graphicsOf(path));
    edit([&] {
      document.get<StairsPathType>(path.getTypeId())
          ->setArrowheadTypeId(document.addElement(makeOwner<LeaderStyle>(&document)));
    });
    const Drawing marked(*graphicsOf(path));
    std::vector<XYZ> ends, tips;
    // A line counts as new if its midpoint lies on no midpoint of the plain drawing; what remains
    // are the wings.
    for (const Drawing::Line& line : marked.lines)
      if (std::ranges::none_of(plain.lines, [&](const auto& old) {
            return vecDist(old.curve->evaluate(0.5, true), line.curve->evaluate(0.5, true)) < 1e-6;
          }))
        for (const int end : {0, 1}) {
          // A point seen for the first time goes to the ends, and one seen again goes to the tips.
          // For wings A-T and B-T the ends become A, T, B, and the second T is the one tip. Tips
          // therefore keep the order in which the lines are drawn.
          const XYZ point = line.curve->getEnd(end);
          (std::ranges::any_of(ends, [&](const XYZ& other) { return vecDist(other, point) < 1e-6; }) ? tips : ends)
              .push_back(point);
        }
    // Takes back the one edit above, so that the type has its former arrowhead again and the next
    // call starts from a plain drawing.
    document.undo();
    return tips;
  }
  double walkOf(const StairsPathElement& path, std::initializer_list<ElementId> categories) {
    return Drawing(*graphicsOf(path)).lengthOf(categories);
  }
  // Counts the first curve of the run's path only, which is enough as long as a flight is a single
  // line.
  double flightLength(int i) const { return run(i).getStairsPath()->first()->approxLength(); }

  // Both are bound while the fixture is built, so a test that deletes one of them must copy what
  // it still needs beforehand.
  StairsPathElement &below = *paths()[0], &above = *paths()[1];
  // About 0.667, so a line that crosses the cut is 1.333 shorter than its flights.
  const double gap = 96.0 / 144;  // on either side of the cut mark
};

TEST_F(StairsPaths, AlwaysUpEachFlightHasItsLineAndArrow) {
  EXPECT_NEAR(walkOf(below, {goingUp, aboveCut}), flightLength(0) + flightLength(1) - 2 * gap, 1e-6);
  // The part beyond the cut is longer than the upper flight alone, so the cut must lie within the
  // lower one.
  EXPECT_GT(walkOf(below, {aboveCut}), flightLength(1));
  EXPECT_NEAR(walkOf(above, {goingUp}), flightLength(0) + flightLength(1), 1e-6);
  EXPECT_EQ(textsOf(below), "UP");
  EXPECT_EQ(textsOf(above), "UP");
  EXPECT_EQ(arrowTipsOf(above).size(), 2u);
  const std::vector<XYZ> tips = arrowTipsOf(below);
  // Two flights give two tips and the cut adds a third, between them in drawing order. The
  // assertion guards the index used next.
  ASSERT_EQ(tips.size(), 3u);
  EXPECT_NEAR(tips[1].x, nodesOf<GText>(*graphicsOf(below))[0]->position.x + walkOf(below, {goingUp}), 1e-6)
      << "at the cut";
}

TEST_F(StairsPaths, AnAutomaticPathLeadsUpFromBelowAndDownFromAbove) {
  makeAutomatic();
  EXPECT_EQ(textsOf(below), "UP");
  EXPECT_EQ(walkOf(below, {goingDown}), 0);
  // One line now serves both flights. Its stretch across the landing makes it longer than the two
  // flights together, whereas separate lines stay below that sum.
  EXPECT_GT(walkOf(below, {goingUp, aboveCut}), flightLength(0) + flightLength(1)) << "over the landing";

  EXPECT_EQ(textsOf(above), "DOWN");
  EXPECT_EQ(walkOf(above, {goingUp, aboveCut}), 0);
  const std::vector<XYZ> tips = arrowTipsOf(above);
  ASSERT_EQ(tips.size(), 1u);
  EXPECT_NEAR(tips[0].z, 8 * stairs().getActualRiserHeight(), 1e-6) << "the second nosing above 3.5 feet";
}

TEST_F(StairsPaths, LeaveOutTheTreadsBeyondTheOuterRisersIfTheirTypeSaysSo) {
  // The runs are changed inside an edit of the stairs, which has to be committed before the paths
  // are measured.
  scope->start(stairsId);
  edit([&] {
    run(0).setBeginWithRiser(false);
    run(1).setEndWithRiser(false);
  });
  ASSERT_EQ(scope->commit(), ErrCode::ok);
  const double whole = flightLength(0) + flightLength(1), tread = stairs().getActualTreadDepth();
  // The runs' own paths still cover the outer treads, but the drawn line goes from riser to riser
  // and loses one tread at each end. Each of the two settings switched off below gives one back:
  // with treads of 1, the line is short by 2, then by 1, then by 0.
  EXPECT_NEAR(walkOf(above, {goingUp}), whole - 2 * tread, 1e-6);
  edit([&] { typeOf(StairsPathDirection::AlwaysUp).setStartFromRiser(false); });
  EXPECT_NEAR(walkOf(above, {goingUp}), whole - tread, 1e-6);
  edit([&] { typeOf(StairsPathDirection::AlwaysUp).setEndAtRiser(false); });
  EXPECT_NEAR(walkOf(above, {goingUp}), whole, 1e-6);
}

TEST_F(StairsPaths, AnOffsetLineStaysInOnePieceAndFallsBackWhenItNoLongerFits) {
  makeAutomatic();
  edit([&] { typeOf(StairsPathDirection::AutomaticUpDown).setLineShapeAtCorner(LineShape::Curved); });
  for (const double offset : {0.0, -1.2, 1.2}) {
    edit([&] { above.setStairsPathOffset(offset); });
    const Drawing drawing(*graphicsOf(above));
    // An end is loose if no other line has its opposite end there, so the lines must also run head
    // to tail. Three lines in a row have six ends, four of which meet, leaving two. A gap would
    // leave four. Lines without length are passed over, as they would seem to join anything at
    // their point.
    int looseEnds = 0;
    for (const Drawing::Line& line : drawing.lines)
      for (const int end : {0, 1})
        looseEnds += line.curve->approxLength() > 0 && std::ranges::none_of(drawing.lines, [&](const auto& other) {
                       return &other != &line && other.curve->approxLength() > 0 &&
                              planDistance(other.curve->getEnd(1 - end), line.curve->getEnd(end)) < 1e-6;
                     });
    EXPECT_EQ(looseEnds, 2) << offset;
    // Both rounded corners must survive the offset, to either side.
    EXPECT_EQ(nodesOf<GArc>(*graphicsOf(above)).size(), 2u) << offset;
  }
  EXPECT_THROW(above.setStairsPathOffset(2.5), ArgumentException);
  // The list is filled before the loop starts, so its second entry is the width from before the
  // narrowing. The run is thus narrow only in the middle of the edit, and the offset is judged by
  // the state at the end.
  edit([&] {
    for (const double width : {2.0, run(0).getActualRunWidth()}) run(0).setActualRunWidthForAPI(width);
  });
  EXPECT_EQ(above.getStairsPathOffset(), 1.2) << "too narrow in between only";
  // A width of 2 leaves 1 on either side of the middle, less than the offset of 1.2. The offset
  // then drops to 0 and not to the largest value that would fit.
  edit([&] { run(0).setActualRunWidthForAPI(2); });
  EXPECT_EQ(above.getStairsPathOffset(), 0);
}

TEST_F(StairsPaths, ShowTheArrowsAndTextsOfTheirType) {
  StairsPathType& type = typeOf(StairsPathDirection::AlwaysUp);
  // Compares the count with 1, so a parameter listed twice fails as well as one that is missing.
  const auto listsFullStep = [&] {
    constexpr std::int64_t fullStepArrow = -1006661;
    return std::ranges::count(type.listAllParams(), ElementId(fullStepArrow)) == 1;
  };
  EXPECT_FALSE(listsFullStep());
  edit([&] {
    type.setArrowheadTypeId(document.addElement(makeOwner<LeaderStyle>(&document)));
    auto letters = makeOwner<TextElementAttributes>(&document);
    letters->setTextBox(true, 0);
    type.setTextTypeId(document.addElement(std::move(letters)));
  });
  EXPECT_TRUE(listsFullStep());
  // A box one foot larger on every side has a perimeter of 8 plus twice the width and height of
  // the text, hence more than 8.
  EXPECT_GT(walkOf(above, {StairsCategory::upTexts}), 8) << "a box a foot wider than the text on each side";

  // Its wings reach from the nosing before the last one to the sides of the run.
  const double small = walkOf(above, {goingUp});
  edit([&] { type.setFullStepArrow(true); });
  // Half the width across and one tread back. With a tread of 1 and a width of 4 this is the root
  // of 5, about 2.236. Two flights with two wings each make the four wings added below.
  const double wing = std::hypot(stairs().getActualTreadDepth(), run(0).getActualRunWidth() / 2);
  EXPECT_NEAR(walkOf(above, {goingUp}), flightLength(0) + flightLength(1) + 4 * wing, 1e-6) << small;

  makeAutomatic();
  // Read after the change of type, because that change alone swaps the text; the difference below
  // must come from the offset only.
  const XYZ before = nodesOf<GText>(*graphicsOf(above))[0]->position;
  edit([&] { above.setDownTextOffset({1, 2, 0}); });
  EXPECT_EQ(show(nodesOf<GText>(*graphicsOf(above))[0]->position - before), "(1,2,0)");
}

TEST_F(StairsPaths, FollowTheirStairsAndGoWithIt) {
  edit([&] { stairs().setActualTreadDepth(1.25); });
  EXPECT_NEAR(walkOf(above, {goingUp}), flightLength(0) + flightLength(1), 1e-6);
  // Both are taken before the stairs is edited, so the last comparison also shows that the
  // cancelled edit left nothing behind.
  const std::string drawn = Drawing(*graphicsOf(below)).describe(), stored = storedForm(document);
  const ElementId id = below.getId();
  EXPECT_EQ(Drawing(*graphicsOf(*ADocument::fromBytes(document.toBytes())->getElement(id))).describe(), drawn);

  scope->start(stairsId);
  EXPECT_EQ(textsOf(below), "") << "while the stairs is edited";
  scope->cancel();
  // The paths are not named here; they go because their stairs goes. One undo has to bring back
  // all three elements.
  edit([&] { document.deleteElementAndChildren(stairsId); });
  EXPECT_TRUE(document.all<StairsPathElement>().empty());
  document.undo();
  // Compared inside EXPECT_TRUE, which keeps a failure from printing two whole documents.
  EXPECT_TRUE(storedForm(document) == stored);
  EXPECT_EQ(paths().size(), 2u);
}

TEST_F(StairsPaths, StayWithTheOriginalWhenTheirGroupIsCopied) {
  const ElementGroup* group = nullptr;
  edit([&] { group = ElementGroup::create(&document, {stairsId, below.getId()}); });
  // Pasting in place and pasting 50 away must give the same result: the new group holds just the
  // new stairs, while the old one keeps both members.
  for (const double distance : {0., 50.}) {
    Trf shift;
    shift.setToTranslation({distance, 0, 0});
    crs::Map<ElementId, ElementId> newIds;
    edit([&] { EXPECT_EQ(pasteElements(&document, {group->getId()}, shift, newIds), ErrCode::ok); });
    Arr<ElementId> members;
    document.getElement(newIds[group->getId()])->getGroupHelper()->appendMemberIds(members);
    EXPECT_EQ(members, Arr<ElementId>{newIds[stairsId]});
    EXPECT_EQ(group->getGroupHelper()->getNumMembers(), 2);
  }
}

TEST_F(StairsPaths, OneInEachPlan) {
  const HostOrLinkElementId id(stairsId);
  // Copied now, because the path itself is deleted further down.
  const ElementId typeId = below.getTypeId(), plan = lowerPlan.getId();
  Transaction transaction(&document, "paths");
  const ElementId section = document.addElement(makeOwner<DBViewSection>(&document, XYZ(), XYZ(0, 1, 0)));
  // Gives the message of the refusal, or an empty text if the path was made. In that case the new
  // path stays in the document and counts for the calls that follow.
  const auto refusal = [&](ElementId stairs, ElementId type, ElementId view) -> std::string {
    try {
      StairsPathElement::create(&document, HostOrLinkElementId(stairs), type, view);
    } catch (const ArgumentException& refused) {
      return refused.what();
    }
    return "";
  };
  // Each call has one wrong argument and the rest valid, so the message can have only one cause.
  EXPECT_EQ(refusal(runs[0], typeId, plan), "The stairsId is not a valid stairs.");
  EXPECT_EQ(refusal(stairsId, stairs().getTypeId(), plan), "The typeId is not a valid stairs path type.");
  EXPECT_EQ(refusal(stairsId, typeId, section), "The planViewId is not a valid plan view.");
  EXPECT_EQ(refusal(stairsId, typeId, plan), "The stairsId already has a stairs path.");
  EXPECT_TRUE(StairsPathElement::createStairsPathElements(&document, id, typeId).empty());

  // With the old path gone, an existing path can no longer be the ground for refusal, which leaves
  // the hidden stairs as the only one.
  document.deleteElementAndChildren(below.getId());
  lowerPlan.setElementHidden(stairsId, true);
  EXPECT_EQ(refusal(stairsId, typeId, plan), "The stairsId is not visible in planViewId.");
  lowerPlan.setElementHidden(stairsId, false);
  EXPECT_TRUE(StairsPathElement::canAddStairPathsOnStairs(&document, id));
  EXPECT_EQ(refusal(stairsId, typeId, plan), "");
}

TEST(StairsPathCreation, PlansOfOtherStoreysGetNone) {
  House house({});
  ADocument& document = house.document;
  ElementId cellar, roof;
  house.edit([&] {
    cellar = document.addElement(makeOwner<Level>(&document, -10.));
    roof = document.addElement(makeOwner<Level>(&document, 30.));
  });
  Arr<ElementId> plans, withPath;
  // One dependent plan is made before its primary and one after it, so that the order of creation
  // can't decide which of them gets the path.
  DBViewPlan& older = addPlan(document, house.ground);
  for (ElementId level : {house.ground, house.upper, cellar, roof}) plans.append(addPlan(document, level).getId());
  DBViewPlan& newer = addPlan(document, house.ground);
  house.edit([&] {
    for (DBViewPlan* dependent : {&older, &newer}) dependent->setPrimaryViewId(plans[0]);
  });
  ASSERT_EQ(house.scope->commit(), ErrCode::ok);
  const HostOrLinkElementId stairs(house.stairsId);
  for (const Element* path : StairsPathElement::findPathsOfStairs(document, stairs))
    withPath.append(path->getOwnerDBViewId());
  // Only the primary plans of the ground and upper levels have one. The levels at -10 and 30 and
  // both dependent plans stay without.
  EXPECT_EQ(withPath, (Arr<ElementId>{plans[0], plans[1]}));
  EXPECT_FALSE(StairsPathElement::canAddStairPathsOnStairs(&document, stairs));
}

TEST_F(StairsPaths, TextsAreAsWideAsTheirTypeSays) {
  // Makes a new text type for each factor and returns the width of the drawn text along x.
  const auto measure = [&](double factor) {
    edit([&] {
      auto& letters =
          *document.get<TextElementAttributes>(document.addElement(makeOwner<TextElementAttributes>(&document)));
      letters.postDocAdd();
      letters.setParameterValue(TextElementAttributes::widthFactorParameter, DoubleParameterValue(factor));
      document.get<StairsPathType>(below.getTypeId())->setTextTypeId(letters.getId());
    });
    const Outline box = nodesOf<GText>(*graphicsOf(below))[0]->computeOwnOutline({});
    return box.getMax().x - box.getMin().x;
  };
  const double usual = measure(1);
  // Without this, a text of no width would pass the comparisons below, as twice 0 is 0.
  EXPECT_GT(usual, 0.1);
  EXPECT_NEAR(measure(2), 2 * usual, 1e-9);
  EXPECT_NEAR(measure(0.5), usual / 2, 1e-9);

  // One that names itself as its text type has texts of no type.
  edit([&] { document.get<StairsPathType>(below.getTypeId())->setTextTypeId(below.getId()); });
  EXPECT_EQ(document.get<StairsPathType>(below.getTypeId())->getTextTypeId(), below.getId());
}

TEST_F(StairsPaths, TextsAreEditedAndDraggedButThePathIsNot) {
  Transaction transaction(&document, "texts");
  // This path only leads up, so it has no down text to set, and the matching parameter is not
  // listed either.
  EXPECT_THROW(below.setDownText("down"), InvalidOperationException);
  EXPECT_EQ(std::ranges::count(below.listAllParams(), ElementId(-1006634)), 0);
  EXPECT_EQ(editParameter(below, ElementId(-1006632), StringParameterValue("AUF")), ErrCode::ok);
  EXPECT_EQ(textsOf(below), "AUF");

  const XYZ before = nodesOf<GText>(*graphicsOf(below))[0]->position;
  Trf shift;
  shift.origin = {-2, 1, 0};
  Pick control(below.getId());
  // The tag of the bitmap node tells the pick that the text's control is meant and not the whole
  // path. The same shift applied to the whole path is refused below.
  control.pushTag(nodesOf<GBitmap>(*graphicsOf(below))[0]->getTag());
  EXPECT_EQ(transformPick(document, control, shift), ErrCode::ok);
  EXPECT_LT(vecDist(nodesOf<GText>(*graphicsOf(below))[0]->position, before + shift.origin), 1e-9);
  EXPECT_NE(transformElements(document, {below.getId()}, shift), ErrCode::ok);

  below.setShowUpText(false);
  EXPECT_EQ(textsOf(below), "");
  EXPECT_THROW(below.setUpText("up"), InvalidOperationException);
}

TEST_F(StairsPaths, ANewTypeTakesTheSymbolsAndSmallLettersOfItsDocument) {
  Transaction transaction(&document, "types");
  // Both styles must be in the document before the type is created, since creation looks for them
  // there.
  auto& dot = *document.get<LeaderStyle>(document.addElement(makeOwner<LeaderStyle>(&document)));
  dot.setTickType(TickType::dot);
  auto& letters =
      *document.get<TextElementAttributes>(document.addElement(makeOwner<TextElementAttributes>(&document)));
  letters.postDocAdd();
  ASSERT_EQ(letters.setParameterValue(LineAndTextAttr::sizeParameter, DoubleParameterValue(0.0078125)), ErrCode::ok);

  StairsPathType& type = *StairsPathType::create(&document, StairsPathDirection::AutomaticUpDown);
  EXPECT_EQ(type.getStartSymbolTypeId(), dot.getId());
  EXPECT_EQ(type.getTextTypeId(), letters.getId());
  // A setting that does not suit the direction is an invalid operation, while an element of the
  // wrong kind is an invalid argument.
  EXPECT_THROW(type.setDrawForEachRun(true), InvalidOperationException);
  EXPECT_THROW(type.setArrowheadTypeId(letters.getId()), ArgumentException);
  EXPECT_THROW(typeOf(StairsPathDirection::AlwaysUp).setLineShapeAtCorner(LineShape::Curved),
               InvalidOperationException);
  document.deleteElementAndChildren(dot.getId());
  EXPECT_EQ(type.getStartSymbolTypeId(), invalidElementId);
}

TEST(WalkingLine, AFullStepArrowReachesPastTheNosingAtItsTip) {
  const CurveLoop path = polyline({{0, 0, 0}, {2, 0, 0}});
  const auto nosingAt = [](double x) { return polyline({{x, 1, x}, {x, -1, x}}); };
  const CurveLoop first = nosingAt(0), second = nosingAt(1), third = nosingAt(2);
  for (const int end : {0, 1}) {
    // The tip is at x = 0 for end 0 and at x = 2 for end 1, and both times the wings start at the
    // nosing at x = 1, one step inwards. The tip's height of 5 is that of no nosing, so the match
    // can't depend on it.
    const auto wings = WalkingLine::getFullStepArrowEnd({&first, &second, &third}, path, {2.0 * end, 0, 5}, end);
    ASSERT_TRUE(wings);
    EXPECT_EQ((*wings)[0].x, 1);
  }
}

TEST(WalkingLine, AnArrowOnAnArcFollowsTheChordOfItsLength) {
  CurveLoop path;
  path.append(makeOwner<GArc>(XYZ(), 2.0, XYZ(1, 0, 0), XYZ(0, 1, 0), 0.0, pi / 2));
  // The arc ends at (0,2), and a symbol without length takes the tangent there.
  EXPECT_LT(vecDist(WalkingLine::getSymbolDirection(path, 1, 0), {-1, 0, 0}), 1e-9);
  // A chord of 2 in a circle of radius 2 spans 60 degrees, so it starts at 30 degrees, at
  // (1.732,1). From there to (0,2) the direction is (-0.866,0.5).
  EXPECT_LT(vecDist(WalkingLine::getSymbolDirection(path, 1, 2), {-std::sqrt(0.75), 0.5, 0}), 1e-9);
}

}  // namespace
