// Older railing types become railing systems: their highest rail becomes a top rail.
#include "Sorvik/FamilySymbol.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/TopRailType.h"

namespace {

// Of equal heights the first; -1 when none lies above the path.
int chooseRailForTop(const BaseRailingAttr& type) {
  // The height to beat starts at 0 and has to be exceeded, so heights 2.5, 3 and 3 give index 1,
  // while 0 and -1 give -1.
  int chosen = -1;
  for (int i = 0; i < type.getNumRails(); ++i)
    if (type.getRailHeight(i) > (chosen < 0 ? 0 : type.getRailHeight(chosen))) chosen = i;
  return chosen;
}

ElementId createTopRailTypeLike(ADocument& document, const NonContinuousRailInfo& rail, double offset) {
  const auto refuse = [](const char* why) { return warnAnd(why, invalidElementId); };
  TopRailType* type = TopRailType::create(&document);
  if (!type) return refuse("Cannot create default top rail type.");
  type->setOffset(offset);
  if (rail.getProfileId() == invalidElementId)
    return refuse("The profileId of the top rail is default, but we don't support default profileId.");
  const auto* profile = document.get<FamilySymbol>(rail.getProfileId());
  if (!profile) return refuse("Cannot get FamilySymbol instance.");
  if (!type->isValidContinuousRailProfile(rail.getProfileId())) return refuse("The profile does not suit a top rail.");

  type->setProfileId(rail.getProfileId());
  type->setMaterialId(rail.getMaterialId());
  type->setName(profile->getFamilyName() + " " + rail.getName());
  return type->getId();
}

ElementId findOrCreateTopRailTypeLike(ADocument& document, const NonContinuousRailInfo& rail, double offset) {
  // Offsets are compared exactly and names not at all, so railing types whose top rails agree in
  // offset, profile and material share one top rail type, whatever their rails are called.
  const ElementId found = findFirstType<TopRailType>(&document, TypeKinds::topRail, [&](const TopRailType& type) {
    return type.getOffset() == offset && type.getProfileId() == rail.getProfileId() &&
           type.getMaterialId() == rail.getMaterialId();
  });
  return found.isValid() ? found : createTopRailTypeLike(document, rail, offset);
}

}  // namespace

Err BaseRailingAttr::convertOldRailingsToNewTypes(ADocument* document) {
  if (!trackTypes(document, TypeKinds::railing) || !trackTypes(document, TypeKinds::topRail)) return ErrCode::failed;
  // The first failure ends the loop, and this method does not revert the types converted before
  // it.
  for (ElementId id : getTrackedTypes(document, TypeKinds::railing))
    if (auto* type = document->get<BaseRailingAttr>(id))
      if (const Err err = type->convertToRailingSystem()) return err;
  return ErrCode::ok;
}

Err BaseRailingAttr::convertToRailingSystem() {
  // Comes before the version test, so types that need no conversion get consistent ids too. The
  // balusters below are given the top rail's id, which must belong to that rail alone.
  m_pRailStructure->makeConsistentRailIds();
  if (isNew2013RailingType()) return ErrCode::ok;
  if (getNumRails() > 0) {
    const int index = chooseRailForTop(*this);
    if (index < 0) return ErrCode::failed;
    // A copy, because the rail is taken out of the structure below and its height is still needed
    // after that.
    const NonContinuousRailInfo top = *getNonContinuousRailInfo(index);
    // The top rail type takes the difference of the two: a baluster offset of 0.5 and a rail
    // offset of 0.75 give it -0.25.
    const ElementId typeId = findOrCreateTopRailTypeLike(*getDocument(), top, getBalusterOffset() - top.getOffset());
    if (!typeId.isValid()) return ErrCode::failed;

    setTopRailTypeId(typeId);
    // Includes the posts, and runs while the chosen rail is still in the structure.
    forEachBaluster(Posts::With,
                    [&](BalusterInfo& baluster) { baluster.changeBalusterAttachementToTopRail(top.getRailId()); });
    OwnerArr<NonContinuousRailInfo> rails = m_pRailStructure->copyNonContinuousRails();
    rails.removeAt(index);
    replaceRails(std::move(rails));
    setTopRailHeight_(top.getHeight());
  }
  // Set last, so that a type whose conversion failed above keeps its old version. For a type
  // without rails this is the whole conversion.
  setAttrVersion(railingSystemVersion);
  return ErrCode::ok;
}
