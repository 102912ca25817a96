#pragma once
#include "Velkin/UserElemCurveData.h"
#include "frame/Categories.h"

// Three numbers name a curve of a rail's path:
// - its rail path index, which the rail reserves for the curve's origin;
// - its fake tag, type and index in one, which is its id while it is generated;
// - its tag in the 3D path, which is its id once it is stored, and by which joins name it.

// The user data of every curve element of a rail's path.
class RailCurveData : public UserElemCurveData {
  RUNTIME_CLASS(RailCurveData, UserElemCurveData)
 public:
  bool isPath3dCurveData() const { return true; }
  ElementId getGStyleParamId() const { return ElementId(-1006211); }
  bool isAuxDataValidForUser(const Element*, const Sketch*) const override { return true; }
  ElementId getDefaultCategoryId(const CurveElem&) const override { return RailingCategory::railPathLines; }
};

// The cell by which a curve element is known again when the path is built anew.
class RailPathCurveData : public Cell {
  RUNTIME_CLASS(RailPathCurveData, Cell)
 public:
  enum IdentificationType : int { RailingPath, Transition, StartExtension, EndExtension };

  RailPathCurveData() = default;
  RailPathCurveData(IdentificationType type, int tag) : m_idType(type), m_tag(tag) {}

  IdentificationType getType() const { return m_idType; }
  int getTag() const { return m_tag; }  // the rail path index
  bool isExtension() const { return isExtension(m_idType); }
  static constexpr bool isExtension(IdentificationType type) { return type == StartExtension || type == EndExtension; }

  static constexpr int getFakeTagForType(int type, int tag) { return type * tagsOfAType + tag; }
  static constexpr IdentificationType getTypeByFakeTag(int fakeTag) {
    return IdentificationType(fakeTag / tagsOfAType);
  }
  static constexpr int getTagByFakeTag(int fakeTag) { return fakeTag % tagsOfAType; }

 private:
  static constexpr int tagsOfAType = 100000;

  IdentificationType m_idType = RailingPath;
  int m_tag = -1;
};

class Path3d;

namespace Path3dRailPathProviderUtil {
// Identifies a member of a 3D path.
void addRailPathProvderNeededCells(CurveElem* element, RailPathCurveData::IdentificationType type, int tag,
                                   bool addJoinData);
// A new member of the path in the document, still without identification.
CurveElem& addRailCurveElem(Path3d& path, const GCurve& curve, ElementId sketchPlaneId);
// Of a curve of the path's loops; null, after a debug warning, without one.
const RailPathCurveData* getIdentification(const Path3d& path, const GCurve& curve);
}  // namespace Path3dRailPathProviderUtil
