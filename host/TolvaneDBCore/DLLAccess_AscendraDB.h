/*
 * Gives the host a table of virtual calls on stairs, ramps and railings that it can make without
 * linking to the code behind them. A caller asks getInstance for the object, checks it for null
 * and calls through it, and a derived class replaces the bodies it supports. The bodies here are
 * neutral: repairs do nothing, questions about a kind answer false, and lookups of an id answer
 * invalidElementId.
 */
#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"

// The signatures use these types only by pointer or reference, so declarations are enough and
// users of the header don't depend on the full classes.
class ADocument;
class ControlledDocAccess;
class Dimension;
class ElemRecAccess;
class Element;
class ElementEvaluator;
class Face;
class ParamSet;
class Pick;
class Sketch;
class StairsRailingAttr;

// The service by which the rest of the host reaches stairs, ramps and railings. The module makes the one instance while
// it loads and overrides what it supports; the answers here are those of a host without the module. Null elements are
// fine everywhere.
class DLLAccess_AscendraDB {
 public:
  // Null while the module is not loaded.
  static DLLAccess_AscendraDB* getInstance();
  // A copy would not pass through the constructor that registers the instance, so getInstance
  // would not know of it.
  DLLAccess_AscendraDB(const DLLAccess_AscendraDB&) = delete;

  // -- Repairs of older documents
  virtual void convertLegacyStairsGLinesToCurveElems(ADocument*) {}
  virtual void deleteAlignmentsToLegacyStairs(ADocument*) {}
  virtual void moveStairsTypeParamsToInstances(ADocument*) {}
  virtual void moveRampTypeParamsToInstances(ADocument*) {}
  // The map is passed by non-const reference, so an override can change the caller's map. The body
  // here leaves it as it came.
  virtual void convertStairsRailingParamsToRailings(ADocument*, ElementId /*stairs*/,
                                                    crs::Map<ElementId, StairsRailingAttr*>& /*byStairsType*/) {}
  virtual bool fixRailingTypesForHosts(ADocument*) { return false; }
  virtual void remapObsoleteMullionIds(ADocument*) {}
  virtual void upgradeOldStairCurves(ADocument*, ElementId /*stairs*/) {}
  virtual void fixRailingSketchPlaneSketchIds(ADocument*) {}
  virtual bool checkStairsBoundary(ADocument*, ElementId /*stairs*/) { return false; }
  virtual void fixRailingTypeMinimumDimensions(ADocument*) {}
  virtual void fixStairsTypeMinimumDimensions(ADocument*) {}
  virtual void upgradeLegacyStairsToSymbols(ADocument*, bool) {}
  virtual void moveRailingGeometryToRailingSymbols(ADocument*) {}
  virtual void deleteUnusedBalusterInstances(ADocument*) {}
  virtual void upgradeLegacyStairsCurveRunIds(ADocument*) {}
  virtual void upgradeSketchPlaneRefsOfRailingsAndStairs(ADocument*) {}
  virtual void compressRailingAndStairsGeomTables(ADocument*) {}

  // -- Kinds of elements, default types, sketch users
  virtual bool isLegacyStairsSymbol(const Element*) const { return false; }
  virtual bool isStairsType(const Element*) const { return false; }
  virtual void addDefaultRampType(ADocument*) {}
  virtual void addDefaultStairsType(ADocument*) {}
  virtual void addDefaultStairsRailingType(ADocument*) {}
  virtual bool isLegacyStairsType(const Element*) const { return false; }
  virtual bool isRampType(const Element*) const { return false; }
  virtual bool isLegacyStairs(const Element*) const { return false; }
  virtual bool isBaseRailing(const Element*) const { return false; }
  // The two parameter sets let an override compare the state before with the state after and write
  // only the differences to the target.
  virtual void copyChangedSketchUserParams(ADocument*, const Element* /*sketchUser*/, Element* /*target*/, int,
                                           const ParamSet& /*before*/, const ParamSet& /*after*/) {}
  virtual void reservedOperation() {}
  // Answers notApplicable where the face query below answers failed, so a caller can tell that
  // nothing here handles the sketch user from a query that did not succeed.
  virtual Err applyParamSetToSketchUser(ADocument*, Element* /*sketchUser*/, Sketch*) { return ErrCode::notApplicable; }
  virtual bool isRamp(const Element*) const { return false; }
  virtual bool isLegacyRailing(const Element*) const { return false; }
  virtual bool isStairsRun(const Element*) const { return false; }
  virtual bool isStairsLanding(const Element*) const { return false; }
  virtual bool isStairsElement(const Element*) const { return false; }

  // -- Stairs and their components
  // Writes only for a winder run, and then answers true.
  virtual bool getWinderRunPlacementOrigin(const Element*, double* /*x*/, double* /*y*/, double* /*z*/) const {
    return false;
  }
  virtual void ensureStairsCopyGeomGStep(Element*) {}
  virtual ElementId getStairsIdOfComponent(const Element*) const { return invalidElementId; }
  virtual bool isStairsComponentOrSupport(const ElemRecAccess&) const { return false; }
  // Shares its name with the overload that takes an element. A derived class that overrides just
  // one of them hides the other from calls made through the derived type.
  virtual bool isStairsComponentForWallToAttach(const ADocument*, ElementId) const { return false; }
  virtual bool isStairsComponentForWallToAttach(const Element*) const { return false; }
  // The error comes back with the array untouched, so faces that were in it before the call are
  // still there.
  virtual Err getStairsComponentFacesForWallToAttach(const Element*, bool /*top*/, Arr<const Face*>&) const {
    return ErrCode::failed;
  }
  virtual bool isStairsComponentForTempDimCache(const Element*) const { return false; }

  // -- Rails, editing, dimensions
  virtual bool isRailCategoryElement(const ElemRecAccess&) const { return false; }
  virtual ElementId getRailingIdOfRail(const Element*) const { return invalidElementId; }
  virtual ElementId getStairsIdForEdit(const ControlledDocAccess&, ElementId /*groupMember*/, ElementId) const {
    return invalidElementId;
  }
  virtual void setRailSupportLockedByRail(const ControlledDocAccess&, ElementId /*support*/, bool) {}
  // On false neither the element pointer nor the tag has been written here, so a caller that reads
  // them needs values of its own in them first.
  virtual bool getElemAndTagForPaint(ADocument*, const Pick&, Element** /*element*/, int* /*tag*/, bool) const {
    return false;
  }
  virtual bool isStairsComponentSelfDimension(const ElementEvaluator&, const Dimension&) const { return false; }
  virtual void changeStairsComponentByTempDim(const ElementEvaluator&, const Dimension&, double) {}

  // -- Multistory stairs, defaults, hosts
  virtual bool isAMemberOfMultistoryStairs(const Element*, ElementId* /*multistoryStairs*/) const { return false; }
  virtual bool isMultistoryStairs(const Element*) const { return false; }
  virtual void correctDefaultStairsRunType(ADocument*) {}
  virtual void resetStairsPathTypeTextTypes(ADocument*) {}
  // The one yes-or-no question here that defaults to true: without an override nothing objects to
  // a deletion, whereas false would block it.
  virtual bool canDeleteStairs(const ADocument*, ElementId) const { return true; }
  // Does nothing here, so getRailingHostId still answers invalidElementId after a host was set.
  virtual void setRailingHostId(ADocument*, ElementId /*railing*/, ElementId /*host*/) {}
  virtual ElementId getRailingHostId(const ADocument*, ElementId /*railing*/) const { return invalidElementId; }
  virtual void registerRailingsWithSiteSurfaces(ADocument*) {}

 protected:
  // Runs before the constructor of the derived class, so getInstance already returns the object
  // while its derived part is unfinished, and a virtual call made at that moment still reaches the
  // bodies of this class.
  DLLAccess_AscendraDB();
  // Being protected, it keeps holders of the pointer from getInstance from deleting the service.
  virtual ~DLLAccess_AscendraDB();
};
