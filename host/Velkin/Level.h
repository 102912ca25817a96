#pragma once
#include <optional>

#include "Velkin/DatumPlane.h"

// A named height of the building, in feet above the origin.
class Level : public DatumPlane {
  RUNTIME_CLASS(Level, DatumPlane)
 public:
  Level() = default;
  Level(const ControlledDocAccess& access, double elevation, const AString& name = {});

  double getElevation() const { return m_elevation; }
  void setElevation(double elevation);  // throws when it is no length, as does the constructor
  AString getName() const override { return m_name; }
  bool hasName() const override { return true; }
  void setName(const AString& name) { setField(m_name, name, AtomKind::element); }
  bool isBuildingStory() const { return m_isBuildingStory; }
  void setIsBuildingStory(bool on) { changeField(m_isBuildingStory, on); }
  Plane getPlane() const override;
  ElementId getOrCreateSketchPlaneId();  // of the one that its plans share
  MoveHelper* getMoveHelper() override;  // a move changes the height

  static bool isValidLevelId(const ADocument* document, ElementId id);
  // The lowest level above the given one. With a height: the lowest at or above level + height. Null when there is
  // none. Only levels of the same unplaced group, or of none, count; with a user, those that it may refer to.
  static Level* nextLevel(const Level& level, std::optional<double> height = {}, const Element* user = nullptr);

 private:
  double m_elevation = 0;
  AString m_name;
  ElementId m_sketchPlaneId;
  bool m_isBuildingStory = true;
};

// Those of the building, or those of an unplaced group; in ascending order of their ids.
Arr<Level*> findAllLevels(const ADocument& document, ElementId unplacedOwnerId = invalidElementId);
ElementIdSet getAllLevelIds(const ADocument& document);

// The highest level that is not above the elevation, else the lowest one. None in a document without levels.
struct LevelMatch {
  ElementId id;
  double offset = 0;  // elevation - level
};
std::optional<LevelMatch> findBestMatchingLevel(const ADocument& document, double elevation);
