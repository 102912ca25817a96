/*
 * Asks for many things that cannot be done and checks that a refusal comes with words. A shared
 * helper runs a command in a transaction that is not committed, gathers the text from the
 * command's message, an exception or the reported failures, and counts the refusals. The tests
 * feed it general commands on the document's elements, some stairs operations and unsuitable
 * parameter values. Two further tests cover commands without a transaction and the end of an edit
 * mode. The counts at the end make sure that enough requests really were refused.
 */
#include "Lumora/Pick.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/ParamTable.h"
#include "Velkin/SplitHelper.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

// Whatever a user or a caller asks for is done, or something says why not: an exception, the reported failures, or the
// message that the command answers.
class Refusals : public testing::Test {
 protected:
  // The mode that the house opens is ended first. The added level and the multistory stairs give
  // the commands more classes of elements to meet.
  Refusals() {
    EXPECT_EQ(house.scope->commit(), ErrCode::ok);
    house.edit([&] {
      attic = document.addElement(makeOwner<Level>(&document, 20.));
      MultistoryStairs::create(&house.stairs())->connectLevels({attic});
    });
  }
  std::vector<ElementId> everything() const {
    // The ids are copied out, because the commands that are tried on them change the document's
    // elements during the loop.
    std::vector<ElementId> ids;
    for (const auto& [id, element] : document.elements()) ids.push_back(id);
    return ids;
  }
  // The command answers whether it did what was asked, and may give a message.
  void expectWords(const std::string& what, const std::function<bool(AString& message)>& command) {
    // Failures left from an earlier command would otherwise count as the reason for this one.
    document.reportedFailures().clear();
    AString message;
    // This is not committed, so it takes the command back when it goes out of scope. The next
    // command finds the document as it was, even after a deletion.
    Transaction transaction(&document, "try");
    bool isDone = true;
    try {
      isDone = command(message);
    } catch (const ApplicationException& exception) {
      // An exception without text leaves the message empty, and then a reported failure has to
      // supply the words.
      message = exception.getMessage();
      isDone = false;
    }
    for (const auto& failure : document.reportedFailures()) message = message + failure->getDescriptionText();
    EXPECT_TRUE(isDone || !message.isEmpty()) << what;
    // Adds 1 for a refusal and 0 for a command that was done.
    numRefused += !isDone;
  }
  void tryAllCommands() {
    Trf shift, turn, tilt;
    shift.setToTranslation({1, 0, 0.3});
    turn.setToRotationAtPoint({}, zAxis, 0.5);
    // Leans things over about the x axis, unlike the shift and the turn, which keep them upright.
    tilt.setToRotationAtPoint({}, {1, 0, 0}, 0.5);
    for (const ElementId id : everything()) {
      const std::string name = document.getElement(id)->getRuntimeClass_()->getClassName();
      expectWords("delete " + name, [&](AString& message) { return deletePicks(document, {Pick(id)}, &message); });
      for (const Trf& trf : {shift, turn, tilt})
        expectWords("transform " + name, [&](AString&) { return !transformElements(document, {id}, trf); });
      expectWords("paste " + name, [&](AString&) {
        crs::Map<ElementId, ElementId> copies;
        return !pasteElements(&document, {id}, shift, copies);
      });
      // The negation makes the answer true when the error code is ok, as in the neighbouring
      // commands.
      expectWords("split " + name, [&](AString&) { return !splitElement(*document.getElement(id), {{1, 2, 3}}); });
      // The id of a level stands in for a type here, which gives a request that does not fit.
      expectWords("type of " + name, [&](AString&) { return !document.getElement(id)->changeTypeId(house.ground); });
    }
  }

  House house{{.name = "", .turns = {FlightPlan::BackOnTheLeft}, .getsRailings = true}};
  ADocument& document = house.document;
  ElementId attic;
  int numRefused = 0;
};

TEST_F(Refusals, OfCommandsSayWhy) {
  tryAllCommands();
  // The same commands are tried again with the edit mode open, where other rules may refuse them.
  StairsEditScope scope(&document, "Stairs");
  scope.start(house.stairsId);
  tryAllCommands();
  EXPECT_GT(numRefused, 100);
}

TEST_F(Refusals, OfOperationsSayWhy) {
  StairsEditScope scope(&document, "Stairs");
  scope.start(house.stairsId);
  const auto winder = [&](int numRisers) {
    const OwnerArr<GCurve> legs = polyline({{0, 0, 0}, {0, 9, 0}, {9, 9, 0}}).relinquishCurves();
    StairsRun* run = StairsRun::CreateWinderRun(&document, house.stairsId, legs, {}, {}, false, false);
    // Asks for a path over two legs of length 9 with the given number of risers. The case below
    // passes 1.
    return run && !run->createWinderLocationPath(numRisers, {}, true, true);
  };
  const struct {
    const char* name;
    std::function<bool()> isDone;
  } cases[] = {
      {"winder", [&] { return winder(1); }},
      {"multistory stairs", [&] { return MultistoryStairs::create(&house.stairs()) != nullptr; }},
      {"sketched landing twice",
       [&] {
         // The first conversion is preparation. The answer of the case is that of the second one,
         // on a landing that is already sketched.
         house.landing(0).convertToSketched(&document);
         return !house.landing(0).convertToSketched(&document);
       }},
  };
  for (const auto& [name, isDone] : cases) {
    expectWords(name, [&](AString&) {
      try {
        return isDone();
      } catch (const ApplicationException&) {
        // Swallowing the exception keeps its text out, so a reported failure alone can give the
        // reason.
        return false;  // some exceptions have no text of their own
      }
    });
  }
  // Each of the three cases must be refused, and none may quietly succeed.
  EXPECT_EQ(numRefused, 3);
}

// Each parameter of one element of each class gets a value of each kind that it cannot have.
TEST_F(Refusals, OfParametersSayWhy) {
  std::set<std::string> seen;
  for (const ElementId id : everything()) {
    Element& first = *document.getElement(id);
    const std::string name = first.getRuntimeClass_()->getClassName();
    // One element stands for its class, so later ones of the same class are skipped.
    if (!seen.insert(name).second) continue;
    for (const ElementId parameter : first.listAllParams())
      for (const ParameterValue& value : std::initializer_list<ParameterValue>{
               DoubleParameterValue(-1), DoubleParameterValue(1e9), IntegerParameterValue(-7),
               ElementIdParameterValue(invalidElementId), ElementIdParameterValue(house.stairsId)})
        expectWords(name + " " + std::to_string(parameter.asInteger64()), [&](AString& message) {
          Owner<FailureMessage> failure;
          // The element is fetched by its id for each try, since the previous try was rolled back.
          const Err err = editParameter(*document.getElement(id), parameter, value, &failure);
          if (failure) message = failure->getDescriptionText();
          return err == ErrCode::ok;
        });
  }
  EXPECT_GT(numRefused, 100);
}

TEST_F(Refusals, CommandsOutsideATransactionAreTheCallersMistake) {
  Trf shift;
  shift.setToTranslation({1, 0, 0});
  crs::Map<ElementId, ElementId> copies;
  const ElementId id = house.stairsId;
  // No transaction is open in this test. The stored form shows that the commands threw before they
  // changed anything.
  const std::string before = storedForm(document);
  using Mistake = ModificationOutsideTransactionException;
  EXPECT_THROW(transformElements(document, {id}, shift), Mistake);
  EXPECT_THROW(transformPick(document, Pick(id), shift), Mistake);
  EXPECT_THROW(pasteElements(&document, {id}, shift, copies), Mistake);
  EXPECT_THROW(splitElement(house.stairs(), {{1, 2, 3}}), Mistake);
  EXPECT_THROW(deletePicks(document, {Pick(id)}), Mistake);
  EXPECT_THROW(editParameter(house.stairs(), ElementId(-1), DoubleParameterValue(1)), Mistake);
  EXPECT_TRUE(storedForm(document) == before);
}

// The mode stays open, and the user learns what to mend.
TEST_F(Refusals, OfTheEndOfAnEditModeSayWhy) {
  StairsEditScope scope(&document, "Stairs");
  scope.start(house.stairsId);
  document.reportedFailures().clear();
  {
    // An open transaction keeps the mode from ending. It goes away with the block, and the commit
    // after it succeeds.
    Transaction open(&document, "open");
    EXPECT_NE(scope.commit(), ErrCode::ok);
    EXPECT_EQ(document.reportedFailures().size(), 1u);
  }
  EXPECT_EQ(scope.commit(), ErrCode::ok);
  // Cleared again so that the count below belongs to the last commit alone, which finds the mode
  // already ended.
  document.reportedFailures().clear();
  EXPECT_NE(scope.commit(), ErrCode::ok);
  EXPECT_EQ(document.reportedFailures().size(), 1u);
}

}  // namespace
