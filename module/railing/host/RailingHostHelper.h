#pragma once
#include <optional>

#include "Tarvek/Err.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/HelperFactory.h"

class ADocument;
class BaseRailing;
class CurveLoop;
class Geometry;

enum class HostKind { None, OldStairs, Stairs, Ramp, Floor, Roof, Wall, Topography, Sweep, Run, Landing, Toposolid };

struct HostType {
  HostKind kind = HostKind::None;
  int version = 0;  // of an older stairs or ramp
};

// Answers what a railing asks of the element that it stands on. Made for one computation; keeps the id of the host, so
// a helper that outlives it finds none. Each class of hosts announces its helper in a factory slot.
class RailingHostHelper {
 public:
  using FactorySlot = HelperFactorySlot<RailingHostHelper>;
  // Never none. For a railing: the helper of its host.
  static Owner<RailingHostHelper> create(const Element* host);

  explicit RailingHostHelper(const Element* host);
  virtual ~RailingHostHelper() = default;
  Element* getHost() const;

  virtual HostType getHostType() const = 0;
  virtual bool isHostInEditMode() const;
  virtual bool isHostExpanded() const { return true; }
  virtual void addHostParents(Arr<Atom>& parents, const BaseRailing& railing) const;
  virtual void addHostMoveParents(Arr<Atom>&) const {}

  // -- Registration
  bool canRegisterRailing() const { return getNumRegisterLocations() > 0; }
  virtual int getNumRegisterLocations() const { return -1; }
  virtual void registerRailing(const BaseRailing&) {}
  virtual void unregisterRailing(const BaseRailing&) {}

  // -- Heights
  virtual ElementId getHostLevelId(const BaseRailing* railing) const;
  double getHostLevelElevation() const;
  virtual double getHostBaseElevation() const { return 0; }
  virtual double getHostTopElevation() const;
  virtual double getHostHeight() const { return getHostTopElevation() - getHostBaseElevation(); }

  // -- Shape
  virtual Err getHostTopFaces(Geometry& faces, const CurveLoop* sketch) const;
  virtual std::optional<Trf> getHostCoordinateSystem() const { return {}; }

 private:
  ElementId m_hostId;
  ADocument* m_document;
};

// A stairs or a ramp as a whole.
inline bool isWholeStairsOrRampHost(const RailingHostHelper& helper) {
  const HostKind kind = helper.getHostType().kind;
  return kind == HostKind::OldStairs || kind == HostKind::Stairs || kind == HostKind::Ramp;
}
// The same, or a run or landing.
inline bool isStairsOrRampHost(const RailingHostHelper& helper) {
  const HostKind kind = helper.getHostType().kind;
  return isWholeStairsOrRampHost(helper) || kind == HostKind::Run || kind == HostKind::Landing;
}
// Sketched as a whole.
inline bool isOldStairsOrRampHost(const RailingHostHelper& helper) {
  const HostKind kind = helper.getHostType().kind;
  return kind == HostKind::OldStairs || kind == HostKind::Ramp;
}
