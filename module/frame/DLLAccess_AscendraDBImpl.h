#pragma once
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "frame/NotBuiltYet.h"

// The module's side of the service; it holds no data. An operation is declared here, as an override, and defined in the
// source file of the class that does its work.
class DLLAccess_AscendraDBImpl : public DLLAccess_AscendraDB {
 public:
  // -- Repairs of older documents
  void convertLegacyStairsGLinesToCurveElems(ADocument*) override;
  void deleteAlignmentsToLegacyStairs(ADocument*) override { notBuiltYet("deleteAlignmentsToLegacyStairs"); }
  void moveStairsTypeParamsToInstances(ADocument*) override { notBuiltYet("moveStairsTypeParamsToInstances"); }
  void moveRampTypeParamsToInstances(ADocument*) override { notBuiltYet("moveRampTypeParamsToInstances"); }
  void convertStairsRailingParamsToRailings(ADocument*, ElementId /*stairs*/,
                                            crs::Map<ElementId, StairsRailingAttr*>& /*byStairsType*/) override {
    notBuiltYet("convertStairsRailingParamsToRailings");
  }
  bool fixRailingTypesForHosts(ADocument*) override {
    notBuiltYet("fixRailingTypesForHosts");
    return false;
  }
  void remapObsoleteMullionIds(ADocument*) override { notBuiltYet("remapObsoleteMullionIds"); }
  void upgradeOldStairCurves(ADocument*, ElementId /*stairs*/) override { notBuiltYet("upgradeOldStairCurves"); }
  void fixRailingSketchPlaneSketchIds(ADocument*) override { notBuiltYet("fixRailingSketchPlaneSketchIds"); }
  bool checkStairsBoundary(ADocument*, ElementId /*stairs*/) override {
    notBuiltYet("checkStairsBoundary");
    return false;
  }
  void fixRailingTypeMinimumDimensions(ADocument*) override { notBuiltYet("fixRailingTypeMinimumDimensions"); }
  void fixStairsTypeMinimumDimensions(ADocument*) override { notBuiltYet("fixStairsTypeMinimumDimensions"); }
  void upgradeLegacyStairsToSymbols(ADocument*, bool) override { notBuiltYet("upgradeLegacyStairsToSymbols"); }
  void moveRailingGeometryToRailingSymbols(ADocument*) override { notBuiltYet("moveRailingGeometryToRailingSymbols"); }
  void deleteUnusedBalusterInstances(ADocument*) override { notBuiltYet("deleteUnusedBalusterInstances"); }
  void upgradeLegacyStairsCurveRunIds(ADocument*) override { notBuiltYet("upgradeLegacyStairsCurveRunIds"); }
  void upgradeSketchPlaneRefsOfRailingsAndStairs(ADocument*) override {
    notBuiltYet("upgradeSketchPlaneRefsOfRailingsAndStairs");
  }
  void compressRailingAndStairsGeomTables(ADocument*) override { notBuiltYet("compressRailingAndStairsGeomTables"); }

  // -- Kinds of elements, default types, sketch users
  bool isLegacyStairsSymbol(const Element*) const override;
  bool isStairsType(const Element* element) const override;
  void addDefaultRampType(ADocument*) override;
  void addDefaultStairsType(ADocument*) override;
  void addDefaultStairsRailingType(ADocument*) override;
  bool isLegacyStairsType(const Element*) const override;
  bool isRampType(const Element*) const override;
  bool isLegacyStairs(const Element*) const override;
  bool isBaseRailing(const Element*) const override;
  void copyChangedSketchUserParams(ADocument*, const Element* /*sketchUser*/, Element* /*target*/, int,
                                   const ParamSet& /*before*/, const ParamSet& /*after*/) override;
  Err applyParamSetToSketchUser(ADocument*, Element* /*sketchUser*/, Sketch*) override;
  bool isRamp(const Element*) const override;
  bool isLegacyRailing(const Element*) const override;
  bool getWinderRunPlacementOrigin(const Element* element, double* x, double* y, double* z) const override;
  bool isStairsRun(const Element* element) const override;
  bool isStairsLanding(const Element* element) const override;
  bool isStairsElement(const Element* element) const override;

  // -- Stairs and their components
  void ensureStairsCopyGeomGStep(Element* element) override;
  ElementId getStairsIdOfComponent(const Element* element) const override;
  bool isStairsComponentOrSupport(const ElemRecAccess& record) const override;
  bool isStairsComponentForWallToAttach(const ADocument* document, ElementId id) const override;
  bool isStairsComponentForWallToAttach(const Element* element) const override;
  Err getStairsComponentFacesForWallToAttach(const Element* element, bool top, Arr<const Face*>& faces) const override;
  bool isStairsComponentForTempDimCache(const Element* element) const override;

  // -- Rails, editing, dimensions
  bool isRailCategoryElement(const ElemRecAccess& record) const override;
  ElementId getRailingIdOfRail(const Element* element) const override;
  ElementId getStairsIdForEdit(const ControlledDocAccess& access, ElementId groupMember, ElementId id) const override;
  void setRailSupportLockedByRail(const ControlledDocAccess&, ElementId /*support*/, bool) override;
  bool getElemAndTagForPaint(ADocument* document, const Pick& pick, Element** element, int* tag,
                             bool skipMaterialCheck) const override;
  bool isStairsComponentSelfDimension(const ElementEvaluator& evaluator, const Dimension& dimension) const override;
  void changeStairsComponentByTempDim(const ElementEvaluator& evaluator, const Dimension& dimension,
                                      double value) override;

  // -- Multistory stairs, defaults, hosts
  bool isAMemberOfMultistoryStairs(const Element* element, ElementId* multistoryStairs) const override;
  bool isMultistoryStairs(const Element*) const override;
  void correctDefaultStairsRunType(ADocument* document) override;
  void resetStairsPathTypeTextTypes(ADocument* document) override;
  bool canDeleteStairs(const ADocument* document, ElementId stairsId) const override;
  void setRailingHostId(ADocument*, ElementId /*railing*/, ElementId /*host*/) override;
  ElementId getRailingHostId(const ADocument*, ElementId /*railing*/) const override;
  void registerRailingsWithSiteSurfaces(ADocument*) override;
};
