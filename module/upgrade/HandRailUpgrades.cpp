// The hand rails of older documents place their supports anew.
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "frame/AtomKinds.h"
#include "railing/rail/HandRail.h"

namespace {

// Marks the support placement of every hand rail for regeneration and lets the upgrade go on. The
// lambda picks out the atoms of kind supportPlacement, so no rail is edited here and no other step
// is asked for.
struct HandrailSupportsRegenUpgrader : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    ADocument& document = *context.getDocument();
    for (const HandRail* rail : document.all<HandRail>())
      document.addDetermStepsToRegen(rail, [](const Atom& atom) { return atom.kind == RailAtom::supportPlacement; });
    return UpgradeControl::goOn;
  }
};

const NamedUpgrade<HandrailSupportsRegenUpgrader> handrailSupportsRegen({"HandrailSupportsRegen", 6,
                                                                         "51AD588A-429A-4A41-8C1A-94E1FF44AC30"});

}  // namespace
