#pragma once
#include "TolvaneDB/ElementType.h"
#include "railing/drawing/RailingCurveLoopData.h"

class BaseRailing;
class GeomStep;
struct DirectedCurveElem;

// What is generated for one railing: its balusters, posts and non-continuous rails. It lives and dies with it.
class BaseRailingSym : public ElementType {
  RUNTIME_CLASS(BaseRailingSym, ElementType)
 public:
  BaseRailingSym() = default;
  BaseRailingSym(const ControlledDocAccess& access, ElementId railingId, bool flipped);

  ElementId getBaseRailingId() const { return m_baseRailingId; }
  const BaseRailing* getBaseRailing() const;
  Atom getBaseGStepAtom() const;  // the empty atom without that step
  bool shouldUse51code() const;
  bool hasNonEmptyGeometry() const;
  double getApproxLength() const { return m_approxLength; }  // negative: not known

  const GeomStep* getBaseGStep() const;
  // The inner and the outer outline of each rail in plan.
  const OwnerArr<RailingCurveLoopData>& getGRepLoops() const { return m_GRepLoops; }
  double getMaxOffset() const { return m_maxOffset; }  // how far its rails reach from the path
  bool getDisplayBalustersInGRep() const { return m_displayBalustersInGRep; }

  bool isFlipped() const { return m_flipped; }
  void flipOrientation();
  const XYZ& getYDir() const { return m_railYDir; }

  // The id of that curve history. The first registers it; the second answers -1 for an unknown one.
  int getCurveTag(int type, int first, int second) const;
  int retrieveCurveTag(int type, int first, int second) const;

  // Lengthens a chain of one curve at both ends along the joints, until it has the expected count. With a message
  // number the failures are 16 (branches or falls short) and 21 (closes); without, they are posted, and the answer
  // is 1.
  static Err gatherCurves(const ControlledDocAccess& access, Arr<DirectedCurveElem>& chain, bool closedForbidden,
                          int expectedCount, unsigned* messageNumber = nullptr);

  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;

 private:
  double m_approxLength = -1;
  ElementId m_baseRailingId;
  XYZ m_railYDir;
  OwnerArr<RailingCurveLoopData> m_GRepLoops;
  double m_maxOffset = 0;
  bool m_flipped = false, m_displayBalustersInGRep = true;
};

// Adds it to the document and tells the railing.
ElementId createBaseRailingSymbol(ADocument* doc, ElementId railingId, bool flipped);
