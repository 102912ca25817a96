#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "Tarvek/DebugModes.h"
#include "Tarvek/DllStatics.h"
#include "Tarvek/JournalData.h"
#include "Tarvek/RuntimeClass.h"
#include "TolvaneDB/FailureDefinition.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"

// This program does not link the module, so it can load and unload it.

namespace {

std::string modulePath() { return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "libAscendraDB.so"; }

// All that libraries have announced to the host.
template <class... Kind>
std::vector<const void*> announced() {
  std::vector<const void*> objects(ARuntimeClass::all().begin(), ARuntimeClass::all().end());
  (objects.insert(objects.end(), Kind::all().begin(), Kind::all().end()), ...);
  objects.push_back(DLLAccess_AscendraDB::getInstance());
  return objects;
}
std::vector<const void*> allAnnounced() {
  return announced<DebugModes::DebugMode, FailureDefinition, JournalDataBool, ParamTableInit, SymbolIdMgrTableInit>();
}

// A singleton of the module that notes what the host still knows when it goes.
class LastWitness : public Singleton {
 public:
  explicit LastWitness(std::vector<const void*>& seen) : m_seen(seen) {}
  ~LastWitness() override { m_seen = allAnnounced(); }

 private:
  std::vector<const void*>& m_seen;
};

TEST(ModuleLoading, ComesAndGoesWithoutATrace) {
  const auto withoutModule = allAnnounced();
  const auto definitionsWithoutModule = ParamTable::get().getDefinitions().size();
  ASSERT_EQ(DLLAccess_AscendraDB::getInstance(), nullptr);

  for (int round = 0; round < 3; ++round) {
    void* const module = dlopen(modulePath().c_str(), RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(module) << dlerror();
    const auto entry = reinterpret_cast<int (*)(void*, int, void*)>(dlsym(module, "DllMain"));
    ASSERT_TRUE(entry);

    // Everything is announced before the entry function is called for the first time.
    const auto withModule = allAnnounced();
    EXPECT_GT(FailureDefinition::all().size(), 135u);
    EXPECT_TRUE(DebugModes::DebugMode::find("ECO_AllowRunBottomLowerStairsBottom"));
    EXPECT_TRUE(DLLAccess_AscendraDB::getInstance());
    EXPECT_GE(ParamTable::get().getDefinitions().size(), definitionsWithoutModule);

    auto& notifications = DllStatics::notifications();
    for (int reason : {DllStatics::ProcessAttach, DllStatics::ThreadAttach, DllStatics::ThreadDetach}) {
      EXPECT_NE(entry(module, reason, nullptr), 0);
      EXPECT_EQ(notifications.back().reason, reason);
      EXPECT_STREQ(notifications.back().statics->name, "AscendraDB");
    }
    std::vector<const void*> seenByLastWitness;
    Singleton::_registerSingleton(new LastWitness(seenByLastWitness), *notifications.back().statics->roots);

    EXPECT_NE(entry(module, DllStatics::ProcessDetach, nullptr), 0);
    EXPECT_EQ(allAnnounced(), withModule);  // withdrawn only by the teardowns, which run after the entry function
    notifications.clear();
    ASSERT_EQ(dlclose(module), 0);

    EXPECT_EQ(dlopen(modulePath().c_str(), RTLD_NOW | RTLD_NOLOAD), nullptr) << "still in memory";
    EXPECT_EQ(seenByLastWitness, withoutModule) << "the singletons go after all that is announced";
    EXPECT_EQ(allAnnounced(), withoutModule);
    EXPECT_EQ(ParamTable::get().getDefinitions().size(), definitionsWithoutModule);
  }
}

}  // namespace
