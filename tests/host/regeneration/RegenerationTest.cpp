/*
 * Runs small networks of toy elements through a document's regeneration and compares what ran, and
 * in which order, with a string. A test lists steps on toys, changes a value or touches an atom,
 * and regenerates. In the strings 902@2 is the step for atom kind 902 on the element with id 2;
 * ids count from 1 in the order of add(), and kind 1 is an element's finish. Later tests offer
 * steps while atoms fire, make steps fail, roll back, and add or delete elements midway.
 */
#include "host/regeneration/Toy.h"

#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/UndoStack.h"
#include "TolvaneDBCore/HostFailures.h"

namespace {
constexpr int height = 901, z = 902;

// A box with a height, and a lid that follows it.
struct BoxAndLid : RegenerationTest {
  Toy& box = add();
  Toy& lid = add();

  BoxAndLid() {
    box.set(height, 1);
    // Nothing runs yet. Both elements are new, box with id 1 and lid with id 2, so a test's first
    // regeneration has everything to do.
    lid.addStep({{z, lid.getId()}, {{height, box.getId()}}, [this] {
                   lid.set(z, box.get(height));
                   return ErrCode::ok;
                 }});
  }
};

}  // namespace

TEST_F(BoxAndLid, runsWhatAChangeReaches) {
  EXPECT_EQ(regenerate(), "902@2 1@1 1@2");
  EXPECT_EQ(lid.get(z), 1);

  box.set(height, 3);
  EXPECT_EQ(regenerate(), "902@2 1@1 1@2");
  EXPECT_EQ(lid.get(z), 3);

  // The value stays 3, so lid.set() returns before preTouchElement(). A ToyStep without a
  // pre-touch counts as having done nothing, hence no 1@2.
  document.markAtomTouched(height, box.getId());
  EXPECT_EQ(regenerate(), "902@2 1@1") << "a step that changes nothing wakes nobody";

  document.markAtomTouched(z, lid.getId());
  EXPECT_EQ(regenerate(), "902@2 1@2") << "touched from outside, an atom wakes its own step";

  EXPECT_EQ(regenerate(), "");
}

TEST_F(BoxAndLid, aCopyIsAsSettledAsItsOriginal) {
  const auto copyLid = [&] {
    crs::Map<ElementId, ElementId> newIds;
    EXPECT_EQ(copyElementsInPlace(&document, {lid.getId()}, newIds), ErrCode::ok);
    Toy& copy = *document.get<Toy>(newIds.at(lid.getId()));
    copy.addStep({{z, copy.getId()}});
    return regenerate();
  };
  // The lid has not been regenerated yet, so its step is due and so is the step of copy 3. By the
  // second call the lid is settled, and copy 4 is only finished.
  EXPECT_EQ(copyLid(), "902@2 902@3 1@1 1@2 1@3");
  EXPECT_EQ(copyLid(), "1@4");
  document.markAtomTouched(z, lid.getId());
  EXPECT_EQ(copyLid(), "902@2 902@5 1@2 1@5");
}

TEST_F(BoxAndLid, asksOnlyWhatAChangeReaches) {
  int numAsked = 0;
  for (int i = 0; i < 50; ++i) {
    Toy& toy = add();
    toy.listsSteps = [&numAsked, &toy](OwnerArr<RegenStep>& steps) {
      ++numAsked;
      steps.append(makeOwner<ToyStep>(Recipe{{10, toy.getId()}, {{20, toy.getId()}}, {}}));
    };
  }
  document.regenerate();
  document.markAtomTouched(height, box.getId());
  document.regenerate();
  // By now the fifty new toys have settled and one change of the box has gone through. None of
  // them reads the box, so the count must stay zero.
  numAsked = 0;
  box.set(height, 3);
  document.regenerate();
  EXPECT_EQ(numAsked, 0);
}

TEST_F(BoxAndLid, callbacksLeadToAnotherRound) {
  lid.addStep({{903, lid.getId()}, {{z, lid.getId()}}, [this] {
                 // From height 4, round one makes z 4 and posts; the callback raises the height to
                 // 5, and round two makes z 5 and posts nothing.
                 if (lid.get(z) < 5) post([this] { box.set(height, box.get(height) + 1); });
                 return ErrCode::ok;
               }});
  box.set(height, 4);
  EXPECT_EQ(regenerate(), "902@2 903@2 1@1 1@2 | 902@2 903@2 1@1 1@2");
  EXPECT_EQ(lid.get(z), 5);
}

TEST_F(RegenerationTest, cyclesEndWithAWarning) {
  Toy& toy = add();
  toy.addStep({{10, toy.getId()}, {{11, toy.getId()}}, {}});
  toy.addStep({{11, toy.getId()}, {{10, toy.getId()}}, {}});
  EXPECT_EQ(regenerate(), "10@1 11@1 1@1");
  EXPECT_EQ(debugWarnings().size(), 1u);
}

TEST_F(RegenerationTest, orderOnlyParentsYieldInACycle) {
  Toy& toy = add();
  // Step 10 only wishes to follow 11, while 11 really reads 10. The read wins, and since an order
  // is found no warning is due.
  toy.addStep({{10, toy.getId()}, {}, {}, {{11, toy.getId()}}});
  toy.addStep({{11, toy.getId()}, {{10, toy.getId()}}, {}});
  EXPECT_EQ(regenerate(), "10@1 11@1 1@1");
  EXPECT_TRUE(debugWarnings().empty());
}

TEST_F(RegenerationTest, orderOnlyParentsDelayButDoNotWake) {
  Toy& toy = add();
  toy.addStep({{10, toy.getId()}, {{20, toy.getId()}}, {}, {{11, toy.getId()}}});
  toy.addStep({{11, toy.getId()}, {{21, toy.getId()}}, {}});
  EXPECT_EQ(regenerate(), "11@1 10@1 1@1");
  toy.set(21, 1);
  EXPECT_EQ(regenerate(), "11@1 1@1");
}

TEST_F(RegenerationTest, waitsForNodesThatAreNotDueYet) {
  // The third step reads the second, which is not due when the first one runs.
  Toy& a = add();
  Toy& b = add();
  a.addStep({{12, a.getId()}, {{11, b.getId()}, {20, a.getId()}}, {}});
  b.addStep({{11, b.getId()}, {{10, b.getId()}}, [&] {
               b.markAtomTouched(30);
               return ErrCode::ok;
             }});
  // This step writes nothing, so alwaysCounts makes it count as a change; otherwise 11@2 would not
  // be woken.
  b.addStep({{10, b.getId()}, {{20, a.getId()}}, {}, {}, true});
  regenerate();
  // Makes 12@1 and 10@2 due at once, but 11@2 only after 10@2 has run. If 12@1 looked only at what
  // is due already, it would run before 11@2.
  a.set(20, 1);
  EXPECT_EQ(regenerate(), "10@2 11@2 12@1 1@1 1@2");
}

TEST_F(RegenerationTest, freeNodesRunByRankThenIdThenPlace) {
  Toy& a = add();
  Toy& b = add();
  for (Toy* toy : {&b, &a}) {
    toy->addStep({{11, toy->getId()}, {}, {}});
    toy->addStep({{10, toy->getId()}, {}, {}});
    toy->addStep({{AtomKind::parameter, toy->getId(), 7}, {}, {}});
  }
  b.listsSteps = [before = b.listsSteps, id = b.getId()](OwnerArr<RegenStep>& steps) {
    before(steps);
    steps.append(makeOwner<DoNothingStep>(Atom(12, id), Arr<Atom>()));
  };
  // The do-nothing step leads, then the parameter steps by id, then the plain steps of element 1
  // before those of element 2, with 11 ahead of 10 as listed. Finishes come last.
  EXPECT_EQ(regenerate(), "12@2 4.7@1 4.7@2 11@1 10@1 11@2 10@2 1@1 1@2");
}

TEST_F(RegenerationTest, eachRunHasAStepObjectOfItsOwn) {
  Toy& toy = add();
  int mostRuns = 0;
  toy.listsSteps = [&](OwnerArr<RegenStep>& steps) {
    // Each lambda holds its own count, so a step object executed twice would raise mostRuns to 2.
    const auto countRuns = [&mostRuns, runs = 0]() mutable {
      mostRuns = std::max(mostRuns, ++runs);
      return ErrCode::ok;
    };
    steps.append(makeOwner<ToyStep>(Recipe{{10, toy.getId()}, {{20, invalidElementId}}, countRuns}));
  };
  regenerate();
  for (int i = 0; i < 2; ++i) {
    document.markAtomTouched(20, invalidElementId);
    EXPECT_EQ(regenerate(), "10@1");
  }
  EXPECT_EQ(mostRuns, 1);
}

TEST_F(RegenerationTest, aWokenNodeThatHasRunIsLeftForTheNextRound) {
  Toy& run = add();
  int layouts = 0;
  run.addStep({{976, run.getId()},
               {{AtomKind::parameter, run.getId(), 5}},
               [&] {
                 ++layouts;
                 return ErrCode::ok;
               },
               {},
               true});
  run.addStep({{1054, run.getId()}, {{976, run.getId()}}, [&] {
                 // 976 has already run, so this touch makes it due in round two. There layouts is
                 // 2, the touch is not repeated, and regeneration ends.
                 if (layouts == 1) run.markAtomTouched(AtomKind::parameter, 5);
                 return ErrCode::ok;
               }});
  EXPECT_EQ(regenerate(), "976@1 1054@1 1@1 | 976@1 1054@1 1@1");
}

TEST_F(RegenerationTest, aStepThatTouchesItsOwnAtomDoesNotWakeItself) {
  Toy& toy = add();
  toy.addStep({{10, toy.getId()}, {{11, toy.getId()}}, [&] {
                 // Touches the atom the step makes, then the one it reads. If either woke the
                 // step, it would touch them again on each run and never settle.
                 toy.markAtomTouched(10);
                 toy.markAtomTouched(11);
                 return ErrCode::ok;
               }});
  EXPECT_EQ(regenerate(), "10@1 1@1");
}

TEST_F(RegenerationTest, doNothingStepsPassEachChangeOn) {
  Toy& toy = add();
  const ElementId id = toy.getId();
  // Both steps touch 984, though each makes another atom. The do-nothing step that reads 984 runs
  // after each touch, so twice in one round.
  const auto touchPath = [&] {
    toy.markAtomTouched(984);
    return ErrCode::ok;
  };
  toy.addStep({{10, id}, {{20, id}}, touchPath});
  toy.addStep({{11, id}, {{20, id}}, touchPath});
  toy.listsSteps = [id, before = toy.listsSteps](OwnerArr<RegenStep>& steps) {
    before(steps);
    steps.append(makeOwner<DoNothingStep>(Atom(1049, id), Arr<Atom>{{984, id}}));
  };
  regenerate();
  toy.set(20, 1);
  EXPECT_EQ(regenerate(), "10@1 1049@1 11@1 1049@1 1@1");
}

// -- Offered steps

struct OfferedSteps : RegenerationTest {
  Toy& toy = add();
  Err answer = -1;

  template <class Step = ToyStep>
  void offerOnFiring(int fired, Recipe recipe) {
    // Wraps the earlier callback, so that several offers are made in the order they were set up
    // and answer keeps the reply to the last. Each firing makes a new step object from the copied
    // recipe.
    toy.onFired = [this, fired, recipe, before = toy.onFired](const Atom& atom, RegenStepRepository& repository) {
      if (before) before(atom, repository);
      if (atom.kind == fired) answer = repository.addStep(makeOwner<Step>(recipe), toy.getDocAccess());
    };
  }
};

TEST_F(OfferedSteps, runInTheSameRoundAndOnlyThen) {
  regenerate();
  // The offered step reads 21 but is not in the toy's list. Once its round is over, a change of 21
  // no longer finds it.
  offerOnFiring(20, {{10, toy.getId()}, {{21, toy.getId()}}, {}});
  toy.set(20, 1);
  EXPECT_EQ(regenerate(), "10@1 1@1");
  EXPECT_EQ(answer, ErrCode::ok);
  toy.set(21, 1);
  EXPECT_EQ(regenerate(), "1@1");
}

TEST_F(OfferedSteps, wakeAListedStepWithTheSameKey) {
  int runs = 0;
  toy.addStep({{10, toy.getId()}, {}, [&] {
                 ++runs;
                 return ErrCode::ok;
               }});
  regenerate();
  // The offer has the class and atom of the listed step and only makes that one due. The failing
  // work is not called, or regenerate() would not get ok.
  offerOnFiring(20, {{10, toy.getId()}, {}, [] { return ErrCode::failed; }});
  toy.set(20, 1);
  EXPECT_EQ(regenerate(), "10@1 1@1");
  EXPECT_EQ(answer, ErrCode::ok);
  EXPECT_EQ(runs, 2);
}

TEST_F(OfferedSteps, areRefusedTwiceButNotUnderAnotherClass) {
  regenerate();
  // All three offers are for atom 10. The first two differ in class and both run; the third
  // repeats the first, and answer holds its refusal.
  offerOnFiring(20, {{10, toy.getId()}, {}, {}});
  offerOnFiring<OtherToyStep>(20, {{10, toy.getId()}, {}, {}});
  offerOnFiring(20, {{10, toy.getId()}, {}, {}});
  toy.set(20, 1);
  EXPECT_EQ(regenerate(), "10@1 10@1 1@1");
  EXPECT_NE(answer, ErrCode::ok);
}

TEST_F(OfferedSteps, runAfterTheAtomThatOfferedThem) {
  toy.addStep({{30, toy.getId()}, {}, {}});
  regenerate();
  // Step 10 must not overtake the step that makes 30, though its recipe does not name 30 as a
  // parent.
  offerOnFiring(30, {{10, toy.getId()}, {}, {}});
  toy.markAtomTouched(30);
  EXPECT_EQ(regenerate(), "30@1 10@1 1@1");
}

// A tread depth goes from a stairs to its two runs and the landing between them; the landing offers to move the runs.
TEST_F(RegenerationTest, offeredStepsSettleBeforeWhatFollowsFromThem) {
  constexpr int path = 984, place = 991, layout = 976, shape = 990, depth = 7;
  Toy &stairs = add(), &lower = add(), &landing = add(), &upper = add();
  const Arr<Atom> fitted{{path, lower.getId()}, {place, landing.getId()}, {path, upper.getId()}};
  stairs.listsSteps = [&](OwnerArr<RegenStep>& steps) {
    steps.append(makeOwner<DoNothingStep>(Atom(1049, stairs.getId()), fitted));
  };
  for (Toy* run : {&lower, &upper}) run->addStep({{layout, run->getId()}, {{path, run->getId()}}, {}, {}, true});
  landing.addStep({{shape, landing.getId()}, {{layout, lower.getId()}, {layout, upper.getId()}}, {}});
  regenerate();

  stairs.onFired = [&](const Atom& fired, RegenStepRepository& repository) {
    if (fired.kind != AtomKind::parameter) return;
    for (const Atom& atom : fitted)
      repository.addStep(makeOwner<ToyStep>(Recipe{atom, {}, {}, {}, true}), stairs.getDocAccess());
  };
  // Offered under another class than the path steps of the stairs; under the same one they would
  // be refused as repeats.
  landing.onFired = [&](const Atom& fired, RegenStepRepository& repository) {
    if (fired.kind != place) return;
    for (const Toy* run : {&lower, &upper})
      repository.addStep(makeOwner<OtherToyStep>(Recipe{{path, run->getId()}, {}, {}}), landing.getDocAccess());
  };
  stairs.markAtomTouched(AtomKind::parameter, depth);
  // When 991@3 fires, each run gets a second path step. Both path steps of both runs are done
  // before a layout starts, so each layout runs once, on the final path.
  EXPECT_EQ(regenerate(), "984@2 991@3 984@2 984@4 984@4 1049@1 976@2 976@4 990@3 1@1 1@2 1@3 1@4");
}

TEST_F(OfferedSteps, waitForTheNextRoundWhenOfferedOutsideOne) {
  regenerate();
  document.getRegenStepRepository().addStep(makeOwner<ToyStep>(Recipe{{10, toy.getId()}, {}, {}}), toy.getDocAccess());
  toy.getDocAccess().addStepIfConsistent(makeOwner<ToyStep>(Recipe{{11, toy.getId()}, {}, {}}));
  EXPECT_EQ(regenerate(), "10@1 11@1");
}

TEST_F(OfferedSteps, comeBackInTheNextRoundWhenWokenAfterTheirRun) {
  int runs = 0;
  regenerate();
  offerOnFiring(20, {{10, toy.getId()}, {{21, toy.getId()}}, [&] {
                       ++runs;
                       return ErrCode::ok;
                     }});
  toy.onFinish = [&] {
    // The offered step has already run when 21 is touched here. It comes back in round two
    // although no list holds it; the condition keeps this to one repeat.
    if (runs == 1) toy.markAtomTouched(21);
  };
  toy.set(20, 1);
  EXPECT_EQ(regenerate(), "10@1 1@1 | 10@1");
}

// -- What goes wrong

TEST_F(RegenerationTest, answersTheFirstErrorOfAStepAndGoesOn) {
  Toy& toy = add();
  toy.addStep({{10, toy.getId()}, {}, [] { return ErrCode::notApplicable; }});
  toy.addStep({{11, toy.getId()}, {}, [] { return ErrCode::failed; }});
  EXPECT_EQ(regenerate(ErrCode::notApplicable), "10@1 11@1 1@1");
}

TEST_F(RegenerationTest, anExceptionEndsItAndARollbackMendsIt) {
  Toy& toy = add();
  bool throws = false;
  toy.addStep({{10, toy.getId()}, {{20, toy.getId()}}, [&] {
                 if (throws) throw std::runtime_error("broken");
                 return ErrCode::ok;
               }});
  regenerate();

  throws = true;
  Transaction transaction(&document, "edit");
  toy.set(20, 1);
  EXPECT_EQ(document.regenerate(), ErrCode::failed);
  EXPECT_TRUE(document.regeneration().hasPendingWork()) << "or a commit would take the work for done";
  EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
  ASSERT_EQ(document.reportedFailures().size(), 1u);
  EXPECT_EQ(document.reportedFailures()[0]->getFailingElements(), ElementIdSet{toy.getId()});
  EXPECT_NE(document.reportedFailures()[0]->getDescriptionText().utf8().find("broken"), std::string::npos);

  // throws is still set, so the empty result also shows that the change taken back left no step
  // due.
  EXPECT_EQ(regenerate(), "");
  toy.set(20, 2);
  throws = false;
  EXPECT_EQ(regenerate(), "10@1 1@1");
}

TEST_F(RegenerationTest, stopsWhenItDoesNotComeToAnEnd) {
  Toy& toy = add();
  // Each finish posts a callback that changes the toy, so each round leads to another until
  // regeneration gives up after 20. The helper is not used, as it expects a second call to find
  // nothing to do.
  toy.onFinish = [&] { post([&] { toy.set(20, toy.get(20) + 1); }); };
  EXPECT_EQ(document.regenerate(), ErrCode::failed);
  EXPECT_EQ(document.regeneration().trace().rounds, 20);
}

TEST_F(RegenerationTest, failuresOfARepeatedStepAreWithdrawn) {
  Toy& toy = add();
  toy.addStep({{10, toy.getId()}, {{20, toy.getId()}}, [&] {
                 if (toy.get(20) > 5)
                   document.postFailure(makeOwner<FailureMessage>(GeometryFailures::ElementTooSmall, toy.getId()));
                 return ErrCode::ok;
               }});
  Transaction transaction(&document, "edit");
  SubTransaction inner(&document);
  inner.start();
  toy.set(20, 6);
  EXPECT_EQ(document.regenerate(), ErrCode::failed) << "the caller of a sub-transaction must learn of it";
  EXPECT_EQ(document.undoStack().failures().size(), 1u);
  toy.set(20, 1);
  EXPECT_EQ(document.regenerate(), ErrCode::ok);
  EXPECT_TRUE(document.undoStack().failures().empty());

  toy.set(20, 7);
  EXPECT_EQ(document.regenerate(), ErrCode::failed);
  inner.commit();
  toy.set(20, 8);
  EXPECT_EQ(document.regenerate(), ErrCode::ok) << "in a plain transaction failures wait for the commit";
  {
    // It is not committed, so leaving the block rolls it back: the value 8 returns, and with it
    // the failure.
    SubTransaction attempt(&document);
    attempt.start();
    toy.set(20, 1);
    document.regenerate();
    EXPECT_TRUE(document.undoStack().failures().empty());
  }
  EXPECT_EQ(document.undoStack().failures().size(), 1u);
  toy.set(20, 2);
  document.regenerate();
  EXPECT_TRUE(document.undoStack().failures().empty()) << "also one that a rollback brought back";
  // No regenerate() follows this write; the commit itself has to run the step to meet the failure.
  toy.set(20, 9);
  EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
}

// -- Elements that know each other

TEST_F(RegenerationTest, anElementIsAskedAnewWhenItsOwnerOrGroupChanges) {
  Toy& owner = add();
  Toy& group = add();
  Toy& toy = add();
  toy.setOwnerElemId(owner.getId());
  group.addCell(makeOwner<GroupHelper>());
  group.getGroupHelperForWrite()->addMembers(&document, {toy.getId()});
  toy.listsSteps = [&](OwnerArr<RegenStep>& steps) {
    // The toy's list depends on values of others: 1 in the owner gives step 11, 2 in the group
    // gives step 12. Neither write touches the toy, yet its kept list must not go stale.
    for (const Toy* other : {&owner, &group})
      if (other->get(20) != 0) steps.append(makeOwner<ToyStep>(Recipe{{10 + other->get(20), toy.getId()}, {}, {}}));
  };
  group.listsSteps = [&](OwnerArr<RegenStep>& steps) {
    if (toy.get(21) != 0) steps.append(makeOwner<ToyStep>(Recipe{{12, group.getId()}, {}, {}}));
  };
  regenerate();
  owner.set(20, 1);
  regenerate();
  group.set(20, 2);
  regenerate();
  toy.set(21, 1);
  regenerate();
  for (const Toy* element : {&toy, &group}) document.addDetermStepsToRegen(element);
  EXPECT_EQ(regenerate(), "12@2 11@3 12@3 1@2 1@3");
}

TEST_F(RegenerationTest, aHelperAddsStepsToTheRegenerationOfOthers) {
  struct Helper : RegenHelper {
    using RegenHelper::RegenHelper;
    void getConstrainedElements(Arr<ElementId>& ids) const override { ids.append(constrained); }
    bool getConstraintStepsForced(const Atom& fired, RegenStepRepository& repository) override {
      if (fired.kind != 20) return false;
      return repository.addStep(makeOwner<ToyStep>(Recipe{{10, getElement()->getId()}, {}, {}}), {}) == ErrCode::ok;
    }
    Err postRegenUpdate(ADocument*, const ElementIdSet& ids) override {
      numFinished += ids.count();
      return ErrCode::ok;
    }
    ElementId constrained;
    int numFinished = 0;
  };
  Toy& line = add();
  Toy& stairs = add();
  Helper helper(&stairs);
  helper.constrained = line.getId();
  stairs.regenHelper = &helper;
  regenerate();
  // The first regeneration finishes line and stairs, two ids in all. The helper belongs to the
  // stairs, so finishing the line alone adds nothing.
  EXPECT_EQ(helper.numFinished, 2);
  line.set(20, 1);
  EXPECT_EQ(regenerate(), "10@2 1@1");
  EXPECT_EQ(helper.numFinished, 2) << "the stairs itself was not finished";
}

// -- Elements that come and go

TEST_F(RegenerationTest, deletionsInsideAStepWaitForTheEndOfTheRound) {
  Toy& toy = add();
  Toy& doomed = add();
  const ElementId doomedId = doomed.getId();
  toy.addStep({{10, toy.getId()}, {}, [&] {
                 // The element must outlive the round: the step still finds it, and its finish,
                 // 1@2, runs before it goes.
                 document.deleteElementAndChildren(doomedId);
                 EXPECT_NE(document.getElement(doomedId), nullptr);
                 return ErrCode::ok;
               }});
  EXPECT_EQ(regenerate(), "10@1 1@1 1@2");
  EXPECT_EQ(document.getElement(doomedId), nullptr);
}

TEST_F(RegenerationTest, moribundElementsAreSkippedAndDie) {
  Toy& toy = add();
  Toy& doomed = add();
  const ElementId doomedId = doomed.getId();
  // Marked while the round is under way, doomed is still finished and goes afterwards. Marked
  // before regeneration, as other is below, an element runs nothing and goes too.
  toy.onFinish = [&] { doomed.setMoribund(); };
  EXPECT_EQ(regenerate(), "1@1 1@2");
  EXPECT_EQ(document.getElement(doomedId), nullptr);

  // The callback refers to doomed, which no longer exists.
  toy.onFinish = nullptr;
  Toy& other = add();
  const ElementId otherId = other.getId();
  other.setMoribund();
  EXPECT_EQ(regenerate(), "");
  EXPECT_EQ(document.getElement(otherId), nullptr);
}

TEST_F(RegenerationTest, elementsAddedInARoundJoinTheNext) {
  Toy& toy = add();
  toy.onFinish = [&] {
    // The size is 1 only the first time, so a single element is added and round two finishes it.
    if (document.elements().size() == 1) add();
  };
  EXPECT_EQ(regenerate(), "1@1 | 1@2");
  {
    const RegenStepRepository::NoSteps noSteps(document.getRegenStepRepository());
    add();
  }
  EXPECT_EQ(regenerate(), "");
}

TEST_F(RegenerationTest, aFilterQueuesSomeOfTheSteps) {
  Toy& toy = add();
  for (int kind : {10, 11, 12}) toy.addStep({{kind, toy.getId()}, {}, {}});
  regenerate();
  // The two filtered calls add up. The finish passes neither filter, so 1@1 appears only after the
  // call without one.
  document.addDetermStepsToRegen(&toy, [](const Atom& atom) { return atom.kind == 10; });
  document.addDetermStepsToRegen(&toy, [](const Atom& atom) { return atom.kind == 12; });
  EXPECT_EQ(regenerate(), "10@1 12@1");
  document.addDetermStepsToRegen(&toy);
  EXPECT_EQ(regenerate(), "10@1 11@1 12@1 1@1");
}

TEST_F(BoxAndLid, aRollbackPutsPendingWorkBack) {
  regenerate();
  box.set(height, 2);
  {
    // Without a commit the block ends in a rollback to height 2 and z 1, a state not yet
    // regenerated when the transaction began. That work must be pending again, or z would stay 1.
    Transaction transaction(&document, "edit");
    box.set(height, 7);
    regenerate();
    EXPECT_EQ(lid.get(z), 7);
  }
  EXPECT_EQ(lid.get(z), 1);
  EXPECT_EQ(regenerate(), "902@2 1@1 1@2");
  EXPECT_EQ(lid.get(z), 2);
}

TEST_F(BoxAndLid, oneElementIsMadeConsistentAtOnce) {
  box.set(height, 2);
  EXPECT_EQ(lid.makeConsistent(&document), ErrCode::ok);
  EXPECT_EQ(lid.get(z), 2);
  regenerate();
  lid.addStep({{10, lid.getId()}, {}, [] { return ErrCode::missing; }});
  // addStep() only replaces listsSteps, so the toy is touched by hand. The step's missing comes
  // back from makeConsistent() as failed.
  lid.preTouchElement();
  EXPECT_EQ(lid.makeConsistent(&document), ErrCode::failed);
}

TEST_F(BoxAndLid, theTraceReadsAsText) {
  regenerate();
  box.set(height, 3);
  // The helper would regenerate a second time and leave the trace of a run without rounds, so the
  // document is called directly.
  document.regenerate();
  EXPECT_EQ(document.regeneration().trace().toText(),
            "round 1\n"
            "    fired (901, 1)\n"
            "  ran (902, 2) ToyStep: changed\n"
            "    fired (902, 2)\n"
            "  ran (1, 1) finish: changed\n"
            "    fired (1, 1)\n"
            "  ran (1, 2) finish: changed\n"
            "    fired (1, 2)\n");
}
