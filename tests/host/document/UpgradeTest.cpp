/*
 * Tests what happens when a document is read that lacks some registered upgrades. The fixture
 * keeps the stored bytes in `older`; a test then creates registrations that hold for its scope,
 * reads the bytes and checks which upgraders ran and what they changed. The upgraders leave their
 * trace in the shared upgradeLog, whose text gives the order of the calls.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "Tarvek/Exceptions.h"
#include "Tarvek/StoredBytes.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Level.h"
#include "host/document/Chest.h"

// Each test stores a document and only then registers its upgrades, so the document lacks them.
namespace {

// Grows by a letter, mark or id with each logged call. The fixture empties it before each test,
// and tests empty it between two loads with std::exchange.
std::string upgradeLog;

// The letter is a template argument, so each upgrader is a type of its own and can be told apart
// in the log.
template <char name>
struct LoggingUpgrader : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    EXPECT_TRUE(context.getDocument()->isModifiable());
    upgradeLog += name;
    return UpgradeControl::goOn;
  }
};

// Deletes the second element and adds one while it walks.
struct WalkingUpgrader : DocumentUpgrader {
  int control = UpgradeControl::goOn;
  int documentUpgrade(DocumentUpgradeContext&) override { return control; }
  // The walk starts at element 1, and the deletion of 2 happens there. It must then pass over 2
  // and must not reach the chests added on the way.
  int singleElementUpgrade(DocumentUpgradeContext& context, Element* element) override {
    upgradeLog += std::to_string(element->getId().asInteger64());
    as<Chest>(element)->setSize(7);
    context.getDocument()->deleteElementAndChildren(ElementId(2));
    addChest(*context.getDocument());
    return UpgradeControl::goOn;
  }
  int documentUpgradeEnd(DocumentUpgradeContext&) override {
    upgradeLog += ".";
    return UpgradeControl::goOn;
  }
};

struct FailingUpgrader : DocumentUpgrader {
  int singleElementUpgrade(DocumentUpgradeContext&, Element*) override { throw InternalException(FUNCTION_ID); }
};

// Gives crates of an older release the weight that they had as a field, once all are read.
struct WeightUpgrader : DocumentUpgrader {
  // Filled by OldCrate while the elements are read and used in documentUpgrade, when they can be
  // fetched from the document.
  std::map<ElementId, double> weights;
  int documentUpgrade(DocumentUpgradeContext& context) override {
    for (const auto& [id, weight] : weights) context.getDocument()->get<Chest>(id)->setSize(weight);
    return UpgradeControl::goOn;
  }
};
// Global because the hook in OldCrate has no other way to the upgrader. It must hold a value
// before bytes with the old field are read.
std::optional<NamedUpgrade<WeightUpgrader>> weightUpgrade;

class OldCrate : public Chest {
  RUNTIME_CLASS(OldCrate, Chest)
 public:
  // Runs while the crate is being read, so it only notes the weight under its id. The upgradeKey
  // leads to the upgrader that belongs to this load.
  void upgrade_m_weight_(const double& weight, const ClassUpgradeContext& context) {
    weightUpgrade->getUpgrader(context.upgradeKey)->weights[getId()] = weight;
  }
};

// The last one is written with braces and in lower case, and the dictionary must accept that form
// too.
constexpr const char *guidA = "00000000-0000-0000-0000-00000000000A", *guidB = "00000000-0000-0000-0000-00000000000B",
                     *guidC = "00000000-0000-0000-0000-00000000000C", *guidD = "00000000-0000-0000-0000-00000000000D",
                     *guidE = "{00000000-0000-0000-0000-00000000000e}";

class Upgrades : public testing::Test {
 protected:
  // Gives the chests the ids 1 to 3 and then adds a level. The bytes are taken last, before a test
  // registers anything.
  Upgrades() {
    upgradeLog.clear();
    for (int i = 0; i < 3; ++i) addChest(document);
    document.addElement(makeOwner<Level>(&document, 0.));
    older = document.toBytes();
  }
  ADocument document;
  // Stays alive for the whole test, so test bodies can write to the document without a
  // transaction. It is declared after the document because it is built from it.
  const UnrecordedWrites setUp{document};
  std::string older;
};

}  // namespace

// The class has no member m_weight any more; a stored value of that name goes to the hook instead.
RUNTIME_CLASS_IMPL(OldCrate, 2, detached("m_weight", &Self::upgrade_m_weight_))

TEST_F(Upgrades, RunOnceAndInOrder) {
  // Asks to run after B, so its lower number 3 does not bring it to the front.
  const NamedUpgrade<LoggingUpgrader<'a'>> a({"A", 3, guidA}, {"B", DocUpgrades::Add2013StairsSubCategories.name});
  const NamedUpgrade<LoggingUpgrader<'b'>> b({"B", 9, guidB});
  const NamedUpgrade<LoggingUpgrader<'c'>> c({"C", 9, guidC});
  const NamedUpgrade<LoggingUpgrader<'d'>> d({"D", 4, guidD});
  LoggingUpgrader<'x'> x;
  LoggingUpgrader<'y'> y;
  LoggingUpgrader<'z'> z;
  // Registered in reverse on purpose: the two numbers decide the order, and within one
  // registration the list does.
  const RegisterDocumentUpgrade third(9001, 0, {z}), second(9000, 1, {y, x}), first(9000, 0, {x});
  const DDInit ofLevels([](DD& dictionary) {
    EXPECT_TRUE(dictionary.checkIncomingGuid(guidE));
    dictionary.addUpgradeImpl(Level::s_GetARunTimeClass(), guidE,
                              [](AObject&, const ClassUpgradeContext&) { upgradeLog += "L"; });
  });
  const RegisterPreDocLoadCallback before([] { upgradeLog += "("; });

  const auto upgraded = ADocument::fromBytes(older);
  // The callback before loading gives "(", the class upgrade of the one level "L". The numbered
  // ones follow as x, then y and x, then z. Of the named ones D with 4 comes first, A waits for B,
  // and C comes last.
  EXPECT_EQ(std::exchange(upgradeLog, {}), "(Lxyxzdbac");
  ADocument::fromBytes(upgraded->toBytes());
  ADocument::fromBytes(ADocument().toBytes());
  // Neither the upgraded document nor a new one lacks an upgrade, so each load adds only the mark
  // of the callback.
  EXPECT_EQ(upgradeLog, "((");
}

TEST_F(Upgrades, WalkTheElementsThatWereThere) {
  WalkingUpgrader walking;
  const RegisterDocumentUpgrade upgrade(9000, 0, {{walking, 1, RestrictedElemIterTest<Chest, 1, 1>()}});
  const auto upgraded = ADocument::fromBytes(older);
  // Element 2 was deleted by the first step, the level was not visited, and neither were the added
  // chests. The dot shows that the end was called once.
  EXPECT_EQ(std::exchange(upgradeLog, {}), "13.");
  EXPECT_EQ(upgraded->get<Chest>(ElementId(3))->getSize(), 7);
  // The upgrade must leave a document at rest, and its changes must not be open to undo.
  EXPECT_FALSE(upgraded->regeneration().hasPendingWork());
  EXPECT_EQ(upgraded->undoStack().numEntries(), 0u);

  // Skipping the stage leaves out both the elements and the end call, so the log stays empty.
  walking.control = UpgradeControl::skipStage;
  ADocument::fromBytes(older);
  EXPECT_EQ(upgradeLog, "");
}

TEST_F(Upgrades, ThatAreUnknownAreRefusedUnlessObsolete) {
  // The registration ends with the lambda, so the bytes name an upgrade that is unknown when they
  // are read.
  const std::string newer = [&] {
    const NamedUpgrade<DocumentUpgrader> upgrade({"A", 99, guidA});
    return document.toBytes();
  }();
  try {
    ADocument::fromBytes(newer);
    FAIL();
  } catch (const CorruptDataException& refusal) {
    EXPECT_EQ(refusal.getMessage(),
              AString::format("The document was written by a newer release: its upgrade %s is unknown.", guidA));
  }
  const DDInit obsolete([](DD& dictionary) { dictionary.addObsoleteUpgrade(guidA); });
  // An obsolete upgrade is accepted and dropped: storing the document again gives the bytes
  // without it.
  EXPECT_EQ(ADocument::fromBytes(newer)->toBytes(), older);
  EXPECT_FALSE(DD::current().checkIncomingGuid(guidA));
}

TEST_F(Upgrades, ThatFailGiveNoDocumentAndLeaveTheFile) {
  const std::string path = testing::TempDir() + "upgrade_" + std::to_string(getpid());
  // Needed because save refuses a document with pending work.
  document.regenerate();
  document.save(path);
  {
    const NamedUpgrade<FailingUpgrader> failing({"A", 1, guidA});
    EXPECT_THROW(ADocument::load(path), InternalException);
  }
  {
    // Each waits for the other, so there is no order to run them in and the load must fail.
    const NamedUpgrade<DocumentUpgrader> a({"A", 1, guidA}, {"B"}), b({"B", 1, guidB}, {"A"});
    EXPECT_THROW(ADocument::load(path), InternalException);
  }
  // Equal to the bytes from before the regeneration, so neither that nor the two failed loads
  // changed what is stored.
  EXPECT_EQ(readFile(path), older);
  std::filesystem::remove(path);
}

TEST_F(Upgrades, GetWhatTheHooksOfRetiredFieldsCollected) {
  const ElementId id = document.addElement(makeOwner<OldCrate>());
  // The class can no longer write the old field, so it is put into the stored tree by hand.
  StoredValue tree = fromBytes(document.toBytes());
  const auto items = [](StoredValue & value) -> auto& { return std::get<StoredValue::List>(value.data); };
  constexpr std::size_t content = 1, elements = 4, object = 1;
  // The crate was added last, so it is the last entry of the element list.
  StoredValue& crate = items(items(items(items(tree)[content])[elements]).back())[object];
  std::get<StoredObject>(crate.data).parts.back().fields.push_back({"m_weight", {12.5}});

  // Created after the bytes were taken, so that they lack it, and before they are read, because
  // the hook uses it without a check.
  weightUpgrade.emplace(DocumentUpgradeHandle{"Weights", 2, guidA});
  EXPECT_EQ(ADocument::fromBytes(toBytes(tree))->get<Chest>(id)->getSize(), 12.5);
  EXPECT_EQ(weightUpgrade->getUpgrader(nullptr), nullptr);
  // The registration would otherwise outlive this test and take part in the loads of others.
  weightUpgrade.reset();
}

TEST_F(Upgrades, CopyCategories) {
  const ElementId old(-1000), added(-1001), material(4);
  CategoryTable& categories = document.getStyleSettings().getCategoryTable();
  categories.setMaterialId(old, material);
  DocumentUpgradeContext context(&document);
  // The entry names the new category first and the source second; the new one must then have the
  // material of the source.
  copyCategory(context, {{added, old, 3, 0}});
  EXPECT_EQ(categories.getMaterialId(added), material);
}
