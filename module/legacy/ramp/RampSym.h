#pragma once
#include "legacy/ramp/RampRunGeometryParams.h"
#include "legacy/symbol/StairsSym_Legacy.h"

class Ramp;

// The solids of one ramp: sloped runs and level landings in place of treads and risers.
class RampSym : public StairsSym_Legacy {
  RUNTIME_CLASS(RampSym, StairsSym_Legacy)
 public:
  RampSym() = default;  // for loading
  RampSym(const ControlledDocAccess& access, ElementId rampId);
  const Ramp* getRamp() const;

  // -- Heights. The oldest ramps have no runs here.
  double getActualSlope() const;  // that of the type, or less when the runs are longer than needed
  void setActualSlope(double slope) { changeField(m_actualSlope, slope); }
  int getNumGeomRuns() const { return m_runParams.count(); }
  double getRunHeight(int run) const;  // at its end
  double getPointHeight(int run, const XYZ& point, double* angle) const;

  // -- Risers. The outputs may be null.
  bool riserIsValid(const IntStairInfo& riser, ElementIdSet* failing, FailureDefinitionId* failure) const;
  bool hasMultiSegementOrCurveRiser(Arr<GeomRef>* references, FailureDefinitionId* failure) const;  // in the sketch
  Owner<RampRunGeometryParams> makeRunGeometryParams(const IntStairInfo& lower, const IntStairInfo& upper,
                                                     bool isLanding, ElementIdSet* failing = nullptr,
                                                     FailureDefinitionId* failure = nullptr,
                                                     bool* isDoubtful = nullptr) const;

  // -- Ids
  int getRiserPlanFaceGeomTag(const IntStairInfo& lower, const IntStairInfo& upper, int index) const;  // of a run's top
  int getPlanFaceTag(int piece) const override;
  bool usePre45Tags() const { return m_usePre4_5Tags; }
  void setPre45Tags(bool use) { changeField(m_usePre4_5Tags, use); }
  const GeomStep* getBaseGStep() const override;
  void upgradeCurveTableFromElmtIdToIdx() override;

  AString getName() const override;
  PatternHelper* getOrCreatePatternHelper() override;

 protected:
  Err prepareRunInfo(ElementIdSet* failing, FailureDefinitionId* failure, bool* reachesTop) override;
  Err generateFaces(ElementIdSet* failing, GRep* rep, FailureDefinitionId* failure,
                    crs::Set<int>* coverFaceTags) override;
  bool doesNotReachTopConstraint() const override;
  void addFinshParents(Arr<Atom>& parents) const override;

 private:
  Err layOutPieces(const Ramp& ramp, RampPieces& pieces, ElementIdSet* failing, FailureDefinitionId* failure) const;
  Err makeOutline(int piece, CurveLoop& outline) const;
  Err generatePieces(Geometry& geometry, const RampBody& body);
  Err generateOldestPieces(const Ramp& ramp, Geometry& geometry, RampBody body);
  void upgrade_1_() { setPre45Tags(true); }

  OwnerArr<RampRunGeometryParams> m_runParams;
  double m_actualSlope = -1;  // until the runs are laid out
  bool m_usePre4_5Tags = false;

  OwnerArr<RampRunGeometryParams> m_landingParams;  // not stored; they last until the faces are made
};

// With its base step, in the document and known to the ramp.
ElementId createRampSymbol(ADocument* document, ElementId rampId);

class RampSymBaseGStep : public SketchedSymbolGStep {
  RUNTIME_CLASS(RampSymBaseGStep, GeomStep)
 public:
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
};
