#pragma once
#include "TolvaneDB/DocAccess.h"
#include "railing/rail/RailPathCurveData.h"

class CurveLoop;
struct XYZ;

// Knows where the path of a rail lives. The rail owns it; every answer comes from the document.
class RailPathProviderBase : public AObject {
  RUNTIME_CLASS(RailPathProviderBase, AObject)
 public:
  // Appends, from the start of the path to its end.
  virtual Err getContinuousRailPathCurves(const ControlledDocAccess& access, OwnerArr<CurveLoop>& loops) const;
  virtual void getRailGeometryParentsForPath(Arr<Atom>&) const {}
  double getContinuousRailPathLength(const ControlledDocAccess& access) const;
  virtual void updateForDeletion(const ElementIdPredicate& /*isDeleted*/) {}
  virtual void addDeletionParents(ElementIdSet* /*strong*/, ElementIdSet* /*weak*/) const {}

  // Of the first and the last curve between the extensions; -1 for none.
  virtual int getStartRailPathCurveTag(const ControlledDocAccess& access) const = 0;
  virtual int getEndRailPathCurveTag(const ControlledDocAccess& access) const = 0;
  // By the place of the curve among these two; the last of them counts as an end extension already.
  virtual RailPathCurveData::IdentificationType getPathCurveType(const ControlledDocAccess& access, int tag) const = 0;
};

// The path is that of a 3D path element.
class Path3dRailPathProvider : public RailPathProviderBase {
  RUNTIME_CLASS(Path3dRailPathProvider, RailPathProviderBase)
 public:
  explicit Path3dRailPathProvider(ElementId path3dId = {}) : m_path3dId(path3dId) {}
  ElementId getPath3dElemId() const { return m_path3dId; }

  Err getContinuousRailPathCurves(const ControlledDocAccess& access, OwnerArr<CurveLoop>& loops) const override;
  void getRailGeometryParentsForPath(Arr<Atom>& parents) const override;
  void updateForDeletion(const ElementIdPredicate& isDeleted) override;
  void addDeletionParents(ElementIdSet* strong, ElementIdSet* weak) const override;
  int getStartRailPathCurveTag(const ControlledDocAccess& access) const override { return getTagAtEnd(access, 0); }
  int getEndRailPathCurveTag(const ControlledDocAccess& access) const override { return getTagAtEnd(access, 1); }
  RailPathCurveData::IdentificationType getPathCurveType(const ControlledDocAccess& access, int tag) const override;

 private:
  const Path3d* getPath3dElem(const ControlledDocAccess& access) const;
  int getTagAtEnd(const ControlledDocAccess& access, int end) const;

  ElementId m_path3dId;
};
