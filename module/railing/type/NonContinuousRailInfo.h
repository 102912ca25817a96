#pragma once
#include "TolvaneDB/DataAccessToken.h"

class BaseRailingAttr;

// What a rail and the structure that holds it ask of their railing type. Without one, only "none" is valid.
class NonContinuousRailData : public DataObject {
 public:
  bool isValidNonContinuousRailHeight(double height) const;
  bool isValidNonContinuousRailMaterial(ElementId id) const;
  bool isValidNonContinuousRailProfile(ElementId id) const;

 protected:
  const BaseRailingAttr* findType(const char* warning = "Not initialized Railing Type pointer.") const;
};

// One rail that a railing generates along its path, between the posts. Lengths are in feet.
class NonContinuousRailInfo : public NonContinuousRailData {
  RUNTIME_RECORD(NonContinuousRailInfo, NoBase)
 public:
  NonContinuousRailInfo() = default;
  NonContinuousRailInfo(const AString& name, double height, double offset, ElementId profileId, ElementId materialId)
      : m_name(name), m_height(height), m_materialId(materialId), m_offset(offset), m_profileId(profileId) {}
  NonContinuousRailInfo(const NonContinuousRailInfo&) = default;
  Owner<NonContinuousRailInfo> copy() const { return makeOwner<NonContinuousRailInfo>(*this); }
  // Through the setters, with their checks.
  NonContinuousRailInfo& operator=(const NonContinuousRailInfo& other);
  bool operator==(const NonContinuousRailInfo& other) const;  // exact

  AString getName() const { return m_name; }
  double getHeight() const { return m_height; }
  double getOffset() const { return m_offset; }  // across the path
  ElementId getProfileId() const { return m_profileId; }
  ElementId getMaterialId() const { return m_materialId; }
  // By which balusters refer to it; 0 until a structure gives it one.
  int getRailId() const { return m_railId; }

  // Its own, or one that no rail of the type has in any letter case.
  bool isValidNonContinuousRailName(const AString& name) const;
  void setName(const AString& name);
  void setHeight(double height);
  void setOffset(double offset);
  void setProfileId(ElementId profileId);
  void setMaterialId(ElementId materialId);
  void setRailId(int id) { changeField(m_railId, id); }

 private:
  AString m_name;
  double m_height = 0;
  ElementId m_materialId;
  double m_offset = 0;
  ElementId m_profileId;
  int m_railId = 0;
};
