/*
 * Holds the values of one rail inside a railing type and lets the owning type judge them. Each
 * setter first checks its value, asking the owner about name, height, profile and material, and
 * only then writes it. A change of height, offset, profile or material is made under the type's
 * rails atom. Assignment runs through the same setters, so it keeps the same rules.
 */
#include "railing/type/NonContinuousRailInfo.h"

#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/type/BaseRailingAttr.h"

RUNTIME_CLASS_IMPL(NonContinuousRailInfo, 2, makeADDEntry("m_name", &Self::m_name),
                   makeADDEntry("m_height", &Self::m_height), makeADDEntry("m_materialId", &Self::m_materialId),
                   makeADDEntry("m_offset", &Self::m_offset), makeADDEntry("m_profileId", &Self::m_profileId),
                   makeADDEntry("m_railId", &Self::m_railId))

// -- What the type allows

const BaseRailingAttr* NonContinuousRailData::findType(const char* warning) const {
  // The owner is looked up on each call and may be missing; then a warning is given and the
  // callers take null as a refusal.
  const auto* type = getOwner<const BaseRailingAttr>();
  if (!type) warn(warning);
  return type;
}

bool NonContinuousRailData::isValidNonContinuousRailHeight(double height) const {
  // Height has no value meaning none, so without an owning type no height is valid.
  const BaseRailingAttr* type = findType();
  return type && type->isValidNonContinuousRailHeight(height);
}

bool NonContinuousRailData::isValidNonContinuousRailMaterial(ElementId id) const {
  // None is settled before the owner is looked up, so it passes without a warning even for a rail
  // that has no type. The profile test works the same way.
  if (id == invalidElementId) return true;
  const BaseRailingAttr* type = findType();
  return type && type->isValidNonContinuousRailMaterial(id);
}

bool NonContinuousRailData::isValidNonContinuousRailProfile(ElementId id) const {
  if (id == invalidElementId) return true;
  const BaseRailingAttr* type = findType();
  return type && type->isValidNonContinuousRailProfile(id);
}

bool NonContinuousRailInfo::isValidNonContinuousRailName(const AString& name) const {
  // Keeping the current name passes without asking the type, so setting it again works on a rail
  // without an owner too.
  if (name == m_name) return true;
  const BaseRailingAttr* type = findType("Uninitialized Railing Type pointer.");
  return type && type->isValidNonContinuousRailName(name);
}

// -- Values

NonContinuousRailInfo& NonContinuousRailInfo::operator=(const NonContinuousRailInfo& other) {
  // The values are judged by the type that owns this rail, not by the owner of the other one. They
  // are copied one after another, so a check that fails midway leaves the earlier fields already
  // changed.
  setName(other.m_name);
  setHeight(other.m_height);
  setOffset(other.m_offset);
  setProfileId(other.m_profileId);
  setMaterialId(other.m_materialId);
  setRailId(other.m_railId);
  return *this;
}

bool NonContinuousRailInfo::operator==(const NonContinuousRailInfo& other) const {
  // The tuple holds references, so nothing is copied. Heights and offsets are compared exactly,
  // without a tolerance.
  const auto values = [](const NonContinuousRailInfo& r) {
    return std::tie(r.m_name, r.m_height, r.m_offset, r.m_profileId, r.m_materialId, r.m_railId);
  };
  return values(*this) == values(other);
}

void NonContinuousRailInfo::setName(const AString& name) {
  // Blank and malformed names are ruled out before the owning type is asked.
  checks(FUNCTION_ID)
      .nonBlank(name, "name")
      .validName(name, "name")
      .that(isValidNonContinuousRailName(name), "name", "The name name is not valid for the non-continuous rail.");
  // Uses changeField without the rails atom, unlike the setters below, as a name does not affect
  // the shape of a rail.
  changeField(m_name, name);
}

void NonContinuousRailInfo::setHeight(double height) {
  checks(FUNCTION_ID)
      .length(height, "height")
      .that(isValidNonContinuousRailHeight(height), "height",
            "The height height is not valid for the non-continuous rail.");
  setField(m_height, height, RailingTypeAtom::rails);
}

void NonContinuousRailInfo::setOffset(double offset) {
  // An offset needs only to be a proper length; the type has no say in it.
  checks(FUNCTION_ID).length(offset, "offset");
  setField(m_offset, offset, RailingTypeAtom::rails);
}

void NonContinuousRailInfo::setProfileId(ElementId profileId) {
  checks(FUNCTION_ID)
      .that(isValidNonContinuousRailProfile(profileId), "profileId",
            "The profileId is not an Id of a valid NonContinuousRail profile.");
  setField(m_profileId, profileId, RailingTypeAtom::rails);
}

void NonContinuousRailInfo::setMaterialId(ElementId materialId) {
  checks(FUNCTION_ID)
      .that(isValidNonContinuousRailMaterial(materialId), "materialId",
            "The materialId is not a valid value to be used as a non-continuous rail material Id.");
  setField(m_materialId, materialId, RailingTypeAtom::rails);
}
