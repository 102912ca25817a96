#pragma once
#include <optional>

#include "Lumora/Pick.h"
#include "Tarvek/Set.h"
#include "Tarvek/XYZ.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/HelperFromFactory.h"

struct HostOrLinkElementId;
class ADocument;
class DBView;
class GRep;

// What commands of the application ask about an element. The answers here are those for a class without a helper.

// Views that show elements pulled apart.
class DisplacementHelper : public HelperFromFactory<DisplacementHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  virtual bool isDisplacementBlocked() const { return false; }
  virtual ElementIdSet getReferringElements() const { return {}; }  // it goes where these go
  virtual ElementIdSet getAdditonalElementsToDisplace(const ADocument*, const DBView*) const { return {}; }
  virtual ElementIdSet getSubComponentIds(const ADocument*, const DBView*) const { return {}; }
};

// By which two components of assemblies are found equal.
struct AssemblyComponentDescriptor {
  std::shared_ptr<const GRep> geometry;
  ElementId categoryId, typeId;
};

class AssemblyHelper : public HelperFromFactory<AssemblyHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  virtual bool canBeComponentOfAssembly_(ElementId /*assembly*/) const { return true; }
  virtual std::optional<AssemblyComponentDescriptor> getAssemblyComponentDescriptor_() const { return {}; }
  virtual void getAssemblyComponentDescriptorParents_(Arr<Atom>&) const {}
};

// Equal elements get equal numbers.
class NumberingHelper : public HelperFromFactory<NumberingHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  virtual bool canMatchByGeometry_() const { return true; }
};

class ScheduleHelper : public HelperFromFactory<ScheduleHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  // False: a schedule has a row for each part in place of the element's own.
  virtual bool hasNoSubelements() const { return true; }
  virtual bool hasNoScheduleSubitems() const { return hasNoSubelements(); }
};

class ViewUpdateHelper : public HelperFromFactory<ViewUpdateHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  // True: a plan asks the element for graphics even where it lies outside the view range.
  virtual bool alwaysUseViewSpecificPlanGRep() const { return false; }
};

class HostedHelper : public HelperFromFactory<HostedHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  virtual Arr<Pick> getHostPicks() const { return {}; }
  static Arr<Pick> returnIdAsPicks(const HostOrLinkElementId& id);  // one that leads through the link; none if invalid
};

// Dimensions that lost their reference search for a new one in these graphics.
class DimRefRecoveryHelper : public HelperFromFactory<DimRefRecoveryHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  virtual bool supportsView(const DBView*) const { return false; }
  virtual Owner<GRep> generateReferenceGRep() const;  // a copy of the base representation
};

// Which elements a ray may hit.
struct RayIntersectorOptions {
  Arr<ElementId> targetIds;
  bool hitsTargetsOnly = false;
};

class RayIntersectionHelper : public HelperFromFactory<RayIntersectionHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  virtual std::optional<RayIntersectorOptions> getRayIntersectorOptions(const DBView*) const { return {}; }
};
