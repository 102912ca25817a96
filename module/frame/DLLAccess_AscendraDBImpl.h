#pragma once
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"

// The module's side of the service; it holds no data. An operation is declared here, as an override, and defined in the
// source file of the class that does its work.
class DLLAccess_AscendraDBImpl : public DLLAccess_AscendraDB {
 public:
  // -- Repairs of older documents
  void convertLegacyStairsGLinesToCurveElems(ADocument*) override;
  void deleteAlignmentsToLegacyStairs(ADocument*) override;
  void moveStairsTypeParamsToInstances(ADocument*) override;
  void moveRampTypeParamsToInstances(ADocument*) override;
  void convertStairsRailingParamsToRailings(ADocument*, ElementId /*stairs*/,
                                            crs::Map<ElementId, StairsRailingAttr*>& /*byStairsType*/) override;
  bool fixRailingTypesForHosts(ADocument*) override;
  void remapObsoleteMullionIds(ADocument*) override;
  void upgradeOldStairCurves(ADocument*, ElementId /*stairs*/) override;
  void fixRailingSketchPlaneSketchIds(ADocument*) override;
  bool checkStairsBoundary(ADocument*, ElementId /*stairs*/) override;
  void fixRailingTypeMinimumDimensions(ADocument*) override;
  void fixStairsTypeMinimumDimensions(ADocument*) override;
  void upgradeLegacyStairsToSymbols(ADocument*, bool) override;
  void moveRailingGeometryToRailingSymbols(ADocument*) override;
  void deleteUnusedBalusterInstances(ADocument*) override;
  void upgradeLegacyStairsCurveRunIds(ADocument*) override;
  void upgradeSketchPlaneRefsOfRailingsAndStairs(ADocument*) override;
  void compressRailingAndStairsGeomTables(ADocument*) override;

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
