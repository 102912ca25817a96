// The named upgrades of railings, their types and their continuous rails.
#include "Tarvek/Exceptions.h"
#include "TolvaneDB/RegenStep.h"
#include "frame/AtomKinds.h"
#include "frame/Categories.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/HandRail.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/PostPattern.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "upgrade/Upgraders.h"

namespace {

// Lifts two separate version numbers. A type moves only from exactly 5, and a railing only if it
// answers to is91Railing; all others keep the version they have, so a second run over the types
// finds nothing to do unless railingSystemVersion is itself 5.
class OldRailingInstanceAndTypeUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    for (BaseRailingAttr* type : document.all<BaseRailingAttr>())
      if (type->getAttrVersion() == 5) type->setAttrVersion(BaseRailingAttr::railingSystemVersion);
    for (BaseRailing* railing : document.all<BaseRailing>())
      if (railing->is91Railing()) railing->setBaseRailingVersion(8);
  }
};

// The host has its faces only after the last upgrade.
class PutRailingOnHostCallback : public AfterExecutionCallback {
 public:
  // Keeps the id and not the railing, because the callback runs later and the railing may be gone
  // by then. In that case run does nothing and still reports success.
  explicit PutRailingOnHostCallback(ElementId railingId) : m_railingId(railingId) {}
  Err run(ADocument* document) override {
    if (auto* railing = document->get<BaseRailing>(m_railingId)) railing->resetOnHostPosition();
    return ErrCode::ok;
  }

 private:
  ElementId m_railingId;
};

// Railings on floors and the like follow the surface of their host from now on, but for those whose balusters only the
// oldest generator makes.
class RailSupportsNewHostsUpgrader : public UpgraderOfEach<BaseRailing> {
  void upgradeOne(BaseRailing& railing) override {
    // The test for a host comes first, so that the helper is made only for a railing that has one.
    // Railings on whole stairs or ramps keep their version and their offset.
    if (!railing.railingHasHost() || railing.shouldUse51code() ||
        isWholeStairsOrRampHost(*RailingHostHelper::create(&railing)))
      return;
    railing.setBaseRailingVersion(9);
    // Only the id is handed over; the position on the host is not reset until the callback runs,
    // so nothing in this method may count on it.
    railing.getDocument()->postAfterExecutionCallback(makeOwner<PutRailingOnHostCallback>(railing.getId()));
    // A missing offset counts as 0, so the parameter is written only where something else is
    // stored: 0.5 becomes 0, while a railing without the parameter does not get one.
    if (storedDouble(railing, RailingParameter::baseOffset).value_or(0) != 0)
      railing.setParameterValue_(ElementId(RailingParameter::baseOffset), DoubleParameterValue(0));
  }
};

class AddRailingSweepPathToRailingSymUpgrader : public UpgraderOfEach<BaseRailingSym> {
  // A symbol without its railing ends in an exception, not in a skipped symbol, because the
  // version that decides about the path is known to the railing alone. The path itself is not
  // computed here; its atom is only marked as touched.
  void upgradeOne(BaseRailingSym& symbol) override {
    const BaseRailing* railing = symbol.getBaseRailing();
    if (!railing)
      throw CorruptDataException(FUNCTION_ID, "Cannot retrieve railing element from railing symbol instance.");
    if (railing->is9XRailing()) symbol.markAtomTouched(RailingSymbolAtom::sweepPath);
  }
};

// A run or landing stood where its stairs stands now.
class AddStairsComponentParentHostIdUpgrader : public UpgraderOfEach<BaseRailing> {
  // Only railings whose host is a run or a landing are written to. The others keep the host id
  // they have.
  void upgradeOne(BaseRailing& railing) override {
    if (as<StairsRunAndLanding>(railing.getHost())) railing.setHostId(railing.getHostId());
  }
};

// Moves the rails of a type from the older separate arrays into records, one for each rail. The
// heights lead: they tell whether there is anything to move, how many default names are needed and
// how many rails must come out.
class MoveNonContinuousRailDataToInfoClassUpgrader : public UpgraderOfEach<BaseRailingAttr> {
  void upgradeOne(BaseRailingAttr& type) override {
    // Reading and emptying are one step, so the older arrays do not stay beside the new records,
    // and a type without heights is left at the next line. They are emptied before the checks
    // below, so an exception there finds them already taken out.
    auto rails = std::exchange(type.getRailStructure()->getOlderRails(), {});
    if (rails.heights.empty()) return;
    // Names are the one part that can be made up: three heights without names get three default
    // ones. Offsets, profiles and materials cannot, so their absence is an error. If several are
    // missing, the message names the first in this order.
    if (rails.names.empty()) rails.names = NonContinuousRailStructure::createDefaultNames(rails.heights.count());
    const char* missing = rails.offsets.empty()       ? "offsets"
                          : rails.profileIds.empty()  ? "profiles"
                          : rails.materialIds.empty() ? "materials"
                                                      : nullptr;
    if (missing) throw CorruptDataException(FUNCTION_ID, AString::format("Can't find the type in %s map.", missing));
    type.setRails(rails.heights, rails.offsets, rails.profileIds, rails.materialIds, rails.names);
    // The arrays belong together by position, so the number of rails is read back and compared
    // with the heights. Any other number means that the arrays did not fit each other.
    if (type.getNumRails() != rails.heights.count())
      throw CorruptDataException(FUNCTION_ID, "The arrays of its rails differ in length.");

    // Through std::as_const the pattern is asked for as on a constant type, since it is only
    // looked at here. A type with no pattern at all gets a warning and stays as it is; one that
    // lacks any of its three posts gets the default corner data.
    const PostPattern* posts = std::as_const(type).getPostPattern();
    if (!posts)
      warn("Where is the corner baluster data?");
    else if (!posts->getStartPost() || !posts->getCornerPost() || !posts->getEndPost())
      type.createDefaultCornerBalusterData(false);
  }
};

// The names are those of all languages in which a document may have been written.
class ReplaceRefByNameToRefByIdInBalusterInfoUpgrader : public UpgraderOfEach<BaseRailingAttr> {
  // The order matters: references by name are about to be replaced by references to ids, so the
  // ids of the rails have to be consistent before that.
  void upgradeOne(BaseRailingAttr& type) override {
    type.getRailStructure()->makeConsistentRailIds();
    type.upgradeBalusterReferences(m_hostNames, m_topRailNames);
  }

  // These are values to compare with what documents contain, not texts to show. Changing or
  // retranslating one would leave the references that use it unrecognized.
  const crs::Set<AString> m_hostNames{"Host", "主体",   "主體",   "Hostitel",         "Basisbauteil", "Anfitrión",
                                      "Hôte", "ホスト", "호스트", "Obiekt nadrzędny", "Hospedeiro",   "Основа"};
  const crs::Set<AString> m_topRailNames{"Top Rail Element",          "顶部扶栏图元",
                                         "嵌板頂部裝飾邊條高度元素",  "Prvek horního madla",
                                         "Oberes Holmelement",        "Elemento de barandal superior",
                                         "Elément de traverse haute", "Elemento corrente superiore",
                                         "上部手すりの要素",          "상단 난간 요소",
                                         "Element poręczy górnej",    "Elemento de corrimão superior",
                                         "Элемент верхнего поручня"};
};

class TrackRailingsRelatedTypesUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    // Hand rail types are tracked only if the call for top rail types returned true; the result of
    // the second call is not used.
    if (trackTypes(&document, TypeKinds::topRail)) trackTypes(&document, TypeKinds::handRail);
  }
};

// Top rails and hand rails both take over the style of the ordinary rails, here from the category
// for the part above. One source is copied to two targets, so the two kinds start out alike.
struct CopyContRailCutObjectStylesFromRailingUpgrader : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    constexpr ElementId source = RailingCategory::rails.above;
    copyCategory(context, {{RailingCategory::topRails.above, source}, {RailingCategory::handRails.above, source}});
    return UpgradeControl::goOn;
  }
};

// The counterpart for the part below. The targets are the categories of the type kinds themselves,
// and the source is the lower one of the ordinary rails.
struct CopyContRailObjectStylesFromRailingUpgrader : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    constexpr ElementId source = RailingCategory::rails.below;
    copyCategory(context, {{TypeKinds::topRail.category, source}, {TypeKinds::handRail.category, source}});
    return UpgradeControl::goOn;
  }
};

class ResetTagsOfTerminationGInstacesUpgrader : public UpgraderOfEach<ContinuousRail> {
  // Marks the termination elements and not the rail. A rail without a type or a profile loop is
  // passed over, and either end may lack a termination, hence the test of each id. Rails that
  // share a termination mark it again, which adds nothing new.
  void upgradeOne(ContinuousRail& rail) override {
    const auto* type = rail.getOther<ContinuousRailType>(rail.getTypeId());
    if (!type || !rail.hasProfileLoop()) return;
    for (ElementId id : {type->getBeginningTermination(), type->getEndTermination()})
      if (id.isValid()) rail.getDocument()->markAtomTouched(AtomKind::element, id);
  }
};

class HandrailSupportsRegenUpgrader : public UpgraderOfEach<HandRail> {
  // The filter limits the request to the step that places the supports, so this upgrade does not
  // ask for the other steps of the rail.
  void upgradeOne(HandRail& rail) override {
    rail.getDocument()->addDetermStepsToRegen(&rail,
                                              [](const Atom& atom) { return atom.kind == RailAtom::supportPlacement; });
  }
};

// The constants from here on are not used by name: constructing them is what registers the
// upgrades. Their order in this file follows neither the numbers nor the classes above.
const NamedUpgrade<HandrailSupportsRegenUpgrader> handrailSupports({"HandrailSupportsRegen", 6,
                                                                    "51AD588A-429A-4A41-8C1A-94E1FF44AC30"});
const NamedUpgrade<OldRailingInstanceAndTypeUpgrader> railingVersions({"UpgradeOldRailingInstanceAndType", 5,
                                                                       "42D19E50-3B1F-4286-93A3-166F3DF0A6A9"});
const NamedUpgrade<RailSupportsNewHostsUpgrader> newHosts({"RailSupportsNewHosts", 9,
                                                           "B4FEF8BD-276F-4855-892A-74DF84A2129C"});
const NamedUpgrade<AddRailingSweepPathToRailingSymUpgrader> sweepPaths({"AddRailingSweepPathToRailingSym", 10,
                                                                        "56F01765-E32D-4BC5-827E-9B18D7BB3838"});
const NamedUpgrade<AddStairsComponentParentHostIdUpgrader> componentHosts({"AddStairsComponentParentHostId", 10,
                                                                           "3140AB4E-2EBC-4298-9D8A-50C9E4A596F0"});
const NamedUpgrade<MoveNonContinuousRailDataToInfoClassUpgrader> railRecords({"MoveNonContinuousRailDataToInfoClass",
                                                                              11,
                                                                              "817AE866-CFE9-42BC-A159-23FA3DAA9474"});
const NamedUpgrade<ReplaceRefByNameToRefByIdInBalusterInfoUpgrader> balusterReferences(
    {"ReplaceRefByNameToRefByIdInBalusterInfoClass", 12, "4DC2C7AD-9F76-4497-BDF2-4E7F0C585FA7"});
const NamedUpgrade<TrackRailingsRelatedTypesUpgrader> trackRailTypes({"TrackRailingsRelatedTypes", 12,
                                                                      "C9B86A04-9678-4D10-A8CB-9A9410FE7A41", 2});
// The name of the other upgrade is taken from its own constant, so the two cannot drift apart as
// two string literals could.
const NamedUpgrade<CopyContRailCutObjectStylesFromRailingUpgrader> railCutStyles(
    {"CopyContRailCutObjectStylesFromRailing", 5, "FCCDF36F-100A-453F-9F35-42F4997390A7", 2},
    {DocUpgrades::Add2013RailingCutSubCategories.name});
const NamedUpgrade<CopyContRailObjectStylesFromRailingUpgrader> railStyles(
    {"CopyContRailObjectStylesFromRailing", 5, "6C497B39-56BF-415E-AB1C-233256449CE0", 2},
    {DocUpgrades::Add2013RailingSubCategories.name});
const NamedUpgrade<ResetTagsOfTerminationGInstacesUpgrader> terminationTags({"ResetTagsOfTerminationGInstaces", 9,
                                                                             "BD921BA7-FD34-46C6-B5E3-3007D2959DBC"});

// These ids belong to no upgrader above. They stay listed so that the dictionary knows them as
// obsolete, and none of them is free for a new upgrade.
const DDInit obsoleteRailingUpgrades([](DD& dictionary) {
  dictionary.addObsoleteUpgrade("E934026B-C3A4-44e0-9CDF-E0EDDDB9DF07");
  dictionary.addObsoleteUpgrade("BEC87267-04A9-4755-B025-5F0C442D4BE6");
  dictionary.addObsoleteUpgrade("E4A837E8-DCA6-4AD2-92BC-FBB2F99D85E7");
});

}  // namespace
