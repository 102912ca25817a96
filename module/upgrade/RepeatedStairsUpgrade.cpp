/*
 * Turns a stairs that repeats itself up to a chosen level into one stairs for each run of
 * adjoining storeys, with the storeys above the first as instances of a MultistoryStairs. The
 * elevations of the storey boundaries are matched to levels, the storeys are gathered into groups,
 * the original serves the lowest group and copies serve the others. All this is made under a guard
 * and undone if any part fails; references, tags and group membership move only after it has
 * succeeded. The pass over a document takes ungrouped stairs first and then group members, and
 * goes on after a failed stairs. The named upgrade and the two public functions share this path,
 * but the debug mode switches off the upgrade alone.
 */
#include "upgrade/RepeatedStairsUpgrade.h"

#include "Tarvek/Checks.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/GroupHelper.h"
#include "Velkin/Level.h"
#include "frame/CopiesInViews.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "upgrade/Upgraders.h"

namespace DebugModes {
DebugMode Stairs_DisableMultistoryStairsUpgrader("Stairs_DisableMultistoryStairsUpgrader", 2,
                                                 "Disable multistory stairs upgrader during document upgrade.");
}

namespace {

// Storeys that one stairs serves: its own, and as instances those above it.
struct StoryGroup {
  int index = 0;  // of its lowest storey
  // base and top bound the lowest storey only. upTo is the top of the highest storey that joined
  // later, and keeps its default in a group of one storey.
  ElementId base, top, upTo = {};
  Arr<ElementId> instanceLevels = {};  // upwards, so that the number of an instance counts its storeys
  StairsElement* stairs = nullptr;
  MultistoryStairs* multistory = nullptr;
  // From each original to its copy. It stays empty in the lowest group, whose stairs is the
  // original itself, and so takeBack never deletes that one.
  crs::Map<ElementId, ElementId> copiedIds = {};

  bool liesBetweenLevels() const { return base.isValid() && top.isValid(); }
};

// From the levels at the boundaries of the storeys, which are invalid where there is none.
std::vector<StoryGroup> splitLevels(const Arr<ElementId>& boundaries) {
  // A storey joins the group before it only if both have a level at each end. With the boundaries
  // A, B, C, none, E, F the first two storeys form a group with the instance level B and upTo C;
  // the storeys 2, 3 and 4 each start their own, since 2 and 3 lack a level and 4 follows one that
  // does.
  std::vector<StoryGroup> groups;
  for (int i = 0; i + 1 < boundaries.count(); ++i) {
    const StoryGroup storey{i, boundaries[i], boundaries[i + 1]};
    if (groups.empty() || !storey.liesBetweenLevels() || !groups.back().liesBetweenLevels()) {
      groups.push_back(storey);
      continue;
    }
    // The level of the lowest storey belongs to the stairs itself and must not appear again as an
    // instance.
    if (storey.base != groups.back().base) groups.back().instanceLevels.append(storey.base);
    groups.back().upTo = storey.top;
  }
  return groups;
}

// The levels that the storeys of one stairs can stand on. In an unplaced group they are the group's own: it gets a twin
// of each level of the building that is chosen.
class StoreyLevels {
 public:
  explicit StoreyLevels(const StairsElement& stairs)
      : m_document(*stairs.getDocument()), m_ownerId(stairs.getUnplacedOwnerId()), m_levels(findAllLevels(m_document)) {
    if (m_ownerId.isValid())
      for (Level* level : findAllLevels(m_document, m_ownerId)) m_levels.append(level);
    if (m_levels.empty()) m_levels = m_document.all<Level>();  // it stands on those of another group
    // levelAt searches by halves and needs this order. Being stable, the sort keeps a level of the
    // building ahead of the group's own at the same elevation; resolve leads from either to the
    // group's own.
    std::ranges::stable_sort(m_levels, {}, &Level::getElevation);
  }
  const ElementIdSet& getTwins() const { return m_twins; }

  ElementId levelAt(double elevation) {
    // Finds the first level above the lower edge of the tolerance, then checks it against the
    // upper edge. With levels at 0, 10 and 20, an elevation of 10 gives the second, while 12
    // arrives at 20 and gives an invalid id.
    const auto level = std::ranges::upper_bound(m_levels, elevation - almostZero, {}, &Level::getElevation);
    return level != m_levels.end() && (*level)->getElevation() < elevation + almostZero ? resolve(**level)
                                                                                        : invalidElementId;
  }
  // Of two that are as near, the lower one. A stairs that repeats itself has levels.
  LevelMatch nearestLevel(double elevation) {
    const auto offset = [&](const Level* level) { return elevation - level->getElevation(); };
    const Level* nearest = m_levels[0];
    // A later level must be nearer by more than the tolerance to win. With levels at 0 and 10, an
    // elevation of 5 stays with 0 and an offset of 5, and 8 goes to 10 with an offset of -2.
    for (const Level* level : m_levels)
      if (std::abs(offset(level)) < std::abs(offset(nearest)) - almostZero) nearest = level;
    return {resolve(*nearest), doublesAlmostEqual(elevation, nearest->getElevation()) ? 0 : offset(nearest)};
  }

 private:
  ElementId resolve(const Level& level) {
    if (!m_ownerId.isValid()) return level.getId();
    // Asks the document anew and not m_levels, which never receives the twins, so that a twin made
    // for an earlier boundary can be found again.
    for (const Level* own : findAllLevels(m_document, m_ownerId))
      if (doublesAlmostEqual(own->getElevation(), level.getElevation())) return own->getId();
    const ElementId twin = m_document.addElement(makeOwner<Level>(&m_document, level.getElevation(), level.getName()));
    if (GroupHelper* group = m_document.getElement(m_ownerId)->getGroupHelperForWrite())
      group->addMembers(&m_document, {twin});
    // Remembered so that takeBack can delete it.
    m_twins.insert(twin);
    return twin;
  }

  ADocument& m_document;
  ElementId m_ownerId;
  Arr<Level*> m_levels;  // from the lowest up
  ElementIdSet m_twins;
};

// What the conversions of one run share.
class RepeatedStairsContext {
 public:
  // Collects the railings by host in one pass, so that each conversion need not walk the whole
  // document. Railings copied later are not in the map; they stand on copies, which are not
  // converted again.
  explicit RepeatedStairsContext(ADocument& document) {
    for (const BaseRailing* railing : document.all<BaseRailing>())
      if (!railing->isRegisteredRailing()) m_railings[railing->getHostId()].insert(railing->getId());
  }
  // Registered railings go with a copy by themselves.
  ElementIdSet freeRailingsOf(ElementId stairsId) const {
    const ElementIdSet* railings = m_railings.lookup(stairsId);
    return railings ? *railings : ElementIdSet();
  }

 private:
  crs::Map<ElementId, ElementIdSet> m_railings;
};

// Of one stairs. All that can fail comes first and can be taken back; only then do references and tags move.
class RepeatedStairsConversion {
 public:
  RepeatedStairsConversion(const RepeatedStairsContext& context, StairsElement& stairs)
      : m_context(context),
        m_stairs(stairs),
        m_document(*stairs.getDocument()),
        m_before(cloneAs(stairs)),
        m_levels(stairs) {}

  Err run() {
    // With fewer than two storeys there is nothing to split, and only the level up to which the
    // stairs repeats itself is cleared.
    const int numStories = m_stairs.getNumOfStoriesInternal(false);
    if (numStories >= 2) {
      planStoreys(numStories);
      // Starts as false so that work broken off under the guard counts as failed, just like work
      // that returns false.
      bool isMade = false;
      upgradeGuarded(m_stairs, [&] { isMade = makeStairs() && makeMultistoryStairs(); });
      if (!isMade) return takeBack();
    }
    // Cleared only once failure is ruled out: a stairs that was taken back keeps this level and
    // goes on repeating itself.
    m_stairs.setMultistoryUpToLevelId(invalidElementId);
    if (numStories >= 2) finish();
    return ErrCode::ok;
  }

 private:
  bool hasEqualOffsets() const {
    return doublesAlmostEqual(m_stairs.getBaseLevelOffset(), m_stairs.getTopLevelOffset());
  }

  void planStoreys(int numStories) {
    m_start = m_stairs.getStairsBottomElevation();
    // Equal offsets shift the whole stairs against its levels, so they are taken off to let the
    // boundaries meet the levels. With the bottom at 0.5, both offsets 0.5 and a height of 3, the
    // boundaries of two storeys are 0, 3 and 6.
    if (m_stairs.getTopLevelId().isValid() && hasEqualOffsets()) m_start -= m_stairs.getBaseLevelOffset();
    Arr<ElementId> boundaries;
    for (int i = 0; i <= numStories; ++i) boundaries.append(m_levels.levelAt(m_start + i * m_stairs.getStairsHeight()));
    m_groups = splitLevels(boundaries);
  }

  bool makeStairs() {
    if (m_stairs.getMultistoryStairs()) return false;  // its levels are not its own to change
    StoryGroup& lowest = m_groups.front();
    lowest.stairs = &m_stairs;
    if (lowest.liesBetweenLevels()) {
      // Without a top level the grid starts at the bottom of the stairs, whatever its offsets.
      const bool keepsOffsets = m_stairs.getTopLevelId().isValid() && hasEqualOffsets();
      place(m_stairs, {lowest.base, keepsOffsets ? m_stairs.getBaseLevelOffset() : 0},
            {lowest.top, keepsOffsets ? m_stairs.getTopLevelOffset() : 0});
    }
    // Stops at the first copy that fails. The groups after it then have no stairs and no copied
    // ids, which takeBack has to cope with.
    return std::all_of(m_groups.begin() + 1, m_groups.end(), [&](StoryGroup& group) { return makeCopy(group); });
  }

  bool makeCopy(StoryGroup& group) {
    // The railings are copied together with the stairs, so one map leads from all originals to
    // their copies.
    ElementIdSet originals = m_context.freeRailingsOf(m_stairs.getId());
    originals.insert(m_stairs.getId());
    if (copyElementsInPlace(&m_document, originals, group.copiedIds)) return false;
    StairsElement* copy = group.stairs = m_document.get<StairsElement>(group.copiedIds[m_stairs.getId()]);
    if (!copy) return false;
    showAsOriginals(m_document, group.copiedIds);

    // The copy would otherwise repeat itself as the original did. Without this level
    // convertRepeatedStairs also passes it over, should the pass over the document come to it.
    copy->setMultistoryUpToLevelId(invalidElementId);
    const double rise = group.index * m_stairs.getStairsHeight();
    if (group.liesBetweenLevels()) {
      // The offsets say where the first storey lies to its levels; where it has none, to the grid.
      const double offset = m_stairs.getStairsBottomElevation() - m_start;
      place(*copy, {group.base, offset}, {group.top, offset});
    } else {
      // Keeps the elevation and lets the offset take up the distance to the level: a bottom at 9
      // with levels at 0, 3 and 10 stands on 10 with an offset of -1. A copy without a top level
      // stays without one.
      place(*copy, m_levels.nearestLevel(m_stairs.getStairsBottomElevation() + rise),
            copy->getTopLevelId().isValid() ? m_levels.nearestLevel(m_stairs.getStairsTopElevation() + rise)
                                            : LevelMatch{invalidElementId, copy->getTopLevelOffset()});
    }
    return true;
  }

  static void place(StairsElement& stairs, const LevelMatch& base, const LevelMatch& top) {
    stairs.setBaseLevelId_(base.id);
    stairs.setBaseLevelOffset_(base.offset);
    stairs.setTopLevelId_(top.id);
    stairs.setTopLevelOffset_(top.offset);
  }

  bool makeMultistoryStairs() {
    for (StoryGroup& group : m_groups) {
      // A stairs that serves a single storey has no instances and needs no multistory element.
      if (group.instanceLevels.empty()) continue;
      group.multistory = MultistoryStairs::create(&m_document, group.stairs->getId(), true, m_start);
      if (!group.multistory) return false;
    }
    return true;
  }

  Err takeBack() {
    ElementIdSet made;
    for (const StoryGroup& group : m_groups) {
      for (const auto& [original, copied] : group.copiedIds) made.insert(copied);
      if (!group.multistory) continue;
      // Detached before the deletion, because the stairs of the lowest group is the original and
      // has to outlive the multistory element.
      group.multistory->detachAllStairsElements();
      made.insert(group.multistory->getId());
    }
    m_document.deleteElementsAndChildren(made);
    // A cell that the stairs had before the conversion is not ours to remove.
    if (!m_before->getCell<MultistoryStairsDataCell>())
      m_stairs.removeCell(MultistoryStairsDataCell::s_GetARunTimeClass());
    place(m_stairs, {m_before->getBaseLevelId(), m_before->getBaseLevelOffset()},
          {m_before->getTopLevelId(), m_before->getTopLevelOffset()});
    m_stairs.setLocked_(m_before->isLocked());
    // The twins go last: until its old levels are back, the stairs may still stand on one of them.
    m_document.deleteElementsAndChildren(m_levels.getTwins());
    return warnAnd<Err>(AString::format("The stairs %I64d still repeats itself: it cannot be converted.",
                                        m_stairs.getId().asInteger64()),
                        ErrCode::failed);
  }

  void finish() {
    // Has to come before the remapping calls below.
    StairsUtils::AddGGroupIndexInUpgradeBeforeRemapping(&m_document, m_stairs.getId());
    ElementIdSet allStairs;
    Arr<const Element*> copies;
    for (const StoryGroup& group : m_groups) {
      allStairs.insert(group.stairs->getId());
      if (group.stairs != &m_stairs) {
        copies.append(group.stairs);
        // Tells which storeys the copy takes over: the first one and how many, its own included. A
        // copy with index 4 and two instances takes three, the storeys 4 to 6.
        StairsUtils::remapRefsForMultistoryStairsInUpgrade(&m_document, &m_stairs, group.stairs, group.index,
                                                           group.instanceLevels.count() + 1);
      }
      joinElementGroup(group);
      if (!group.multistory) continue;
      for (ElementId level : group.instanceLevels) group.stairs->addInstance(level);
      group.stairs->setInstancesUpToLevelId(group.upTo);
      group.multistory->setLocked_(m_before->isLocked());
    }
    // What is left points into the lowest storey, which has a number only among instances.
    if (!m_groups.front().multistory)
      StairsUtils::remapRefsForMultistoryStairsInternal(&m_document, &m_stairs, &m_stairs, {}, 0, false);
    StairsUtils::remapIndependentTagInUpgradeOldMS2NewMS(&m_document, m_stairs.getId(), allStairs);
    StairsUtils::remapOrCreateStairsPathElementsOnUpgradeForMultistoryStairs(&m_document, &m_stairs, copies);
  }

  // What is made of a grouped stairs belongs to its group.
  void joinElementGroup(const StoryGroup& storeys) {
    ElementGroup* group = m_stairs.getElementGroup();
    if (!group || !group->getGroupHelper()) return;
    ElementIdSet made;
    // Only copies of members join. A railing outside the group that was copied with its stairs
    // stays outside, as its original is.
    for (const auto& [original, copied] : storeys.copiedIds)
      if (group->getGroupHelper()->isAMember(original)) made.insert(copied);
    if (storeys.multistory) made.insert(storeys.multistory->getId());
    group->getGroupHelperForWrite()->addMembers(&m_document, made);
  }

  // Held by reference, so the context must live as long as the conversion.
  const RepeatedStairsContext& m_context;
  StairsElement& m_stairs;
  ADocument& m_document;
  // The stairs as it was, cloned in the constructor before any change. takeBack restores levels,
  // offsets and lock from it, and finish passes its lock on to the multistory stairs.
  const Owner<StairsElement> m_before;
  StoreyLevels m_levels;
  double m_start = 0;  // the elevation of the lowest boundary
  std::vector<StoryGroup> m_groups;
};

Err convertRepeatedStairs(const RepeatedStairsContext& context, StairsElement& stairs) {
  return stairs.getMultistoryUpToLevelId().isValid() ? RepeatedStairsConversion(context, stairs).run() : ErrCode::ok;
}

Err convertAllRepeatedStairs(ADocument& document) {
  const RepeatedStairsContext context(document);
  Err result = ErrCode::ok;
  const auto convert = [&](StairsElement& stairs) {
    const Err before = std::exchange(result, ErrCode::failed);  // stays so if the conversion throws
    const Err failure = convertRepeatedStairs(context, stairs);
    // A success brings back the result from before and not ok, so one failure among many stairs is
    // still reported at the end.
    if (!failure) result = before;
    return failure;
  };
  upgradeEach<StairsElement>(document, [&](StairsElement& stairs) {
    // Members of groups are left to the call below, so that no stairs is converted by both. The
    // returned error can be dropped here because result already holds the failure.
    if (!stairs.isElementGroupMember()) convert(stairs);
  });
  upgradeGroupMembers(document, "Upgrading stairs in a group is failed! ", [&](Element& member, GroupHelper&) -> Err {
    auto* stairs = as<StairsElement>(&member);
    return stairs ? convert(*stairs) : ErrCode::ok;
  });
  return result;
}

class StairsElementWithMultistoryUpToLevelUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    if (!DebugModes::Stairs_DisableMultistoryStairsUpgrader.isOn()) convertAllRepeatedStairs(document);
  }
};

const NamedUpgrade<StairsElementWithMultistoryUpToLevelUpgrader> repeatedStairs(
    {"StairsElementWithMultistroyUpToLevelUpgrade", 10, "50E991B3-BC54-4451-8129-E50908BEAFC1"});

// As no upgrader here carries these ids, they are only made known as obsolete.
const DDInit obsoleteMultistoryUpgrades([](DD& dictionary) {
  for (const char* guid : {"817FC7CE-BBAE-4A80-8AD7-BD619CAD2AFD", "49D90F05-6B5B-4F79-AF70-467ED7875DD6",
                           "4B656EE1-53BF-458E-9F85-47F4AEE65DFB", "DBA1B261-333C-4167-9AA3-D81F5A01F7B0"})
    dictionary.addObsoleteUpgrade(guid);
});

}  // namespace

Err MultistoryStairsUtils::upgradeOldMSToNewInDocument(ADocument* aDoc) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  const Err converted = convertAllRepeatedStairs(*aDoc);
  // Regenerates even after a failed conversion, since other stairs may have been converted. If
  // both fail, the error of the conversion is the one returned.
  const Err regenerated = aDoc->regenerate("MultistoryStairsUtils::upgradeOldMSToNewInDocument_");
  return converted ? converted : regenerated;
}

Err MultistoryStairsUtils::upgradeSelectedOldMSToNew(StairsElement* stairsElement) {
  checks(FUNCTION_ID).notNull(stairsElement, "stairsElement");
  // The temporary context lasts until the end of this statement, which is as long as the
  // conversion needs it. Unlike the function for a whole document, this one does not regenerate,
  // and a stairs that does not repeat itself gives ok.
  return convertRepeatedStairs(RepeatedStairsContext(*stairsElement->getDocument()), *stairsElement);
}
