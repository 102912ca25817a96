#pragma once
#include <map>
#include <set>

#include "TolvaneDB/DocumentUpgrade.h"

// The upgrades that one stored document lacks, for the time of its load: those of classes, then the numbered ones, then
// the named ones. Documents name an upgrade by its GUID, a numbered one like "608.0".
class UpgradeSequence {
 public:
  // What a document in memory has behind it, be it new or loaded: all that are registered. In ascending order.
  static std::set<std::string> registered();

  // Throws CorruptDataException when one is neither registered nor obsolete.
  explicit UpgradeSequence(const std::set<std::string>& applied);

  // Made at the first request; null when the keeper's upgrade is not due.
  DocumentUpgrader* upgraderOf(const DocumentUpgradeKeeper& keeper);
  // An exception passes, after the upgrade that it ended has been named in a debug warning and in the journal.
  void run(ADocument& document);

 private:
  struct Stage {
    const DocumentUpgradeStage* stage;
    std::string upgradeName;
  };
  void runStage(const DocumentUpgradeStage& stage, ADocument& document);

  std::vector<DD::ClassUpgrade> m_classUpgrades;
  std::vector<Stage> m_stages;
  std::map<const DocumentUpgradeKeeper*, Owner<DocumentUpgrader>> m_upgraders;
};
