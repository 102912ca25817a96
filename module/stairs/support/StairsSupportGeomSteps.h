#pragma once
#include "TolvaneDB/GeomStep.h"
#include "sweep/SupportPathJunctions.h"

class CurveLoop;
class Face;
class GCurve;
class GLine;
class Plane;
class StairsRunAndLanding;
class StairsSupport;
struct SupportJoint;
class SupportParents;
class Surface;

// A geometry step of a support. One that fails posts that the support cannot be made; the regeneration goes on.
class StairsSupportGStep : public GeomStep {
 public:
  void getParents(Arr<Atom>& parents) const final;
  Err regen(Element* element) final;

 protected:
  const StairsSupport* getSupport() const;
  // Both are asked of a support that has a host and a type.
  virtual void addParents(const StairsSupport& support, SupportParents& parents) const = 0;
  virtual Err generate(StairsSupport& support) = 0;
  // Keeps the side of the normal; the cut face has the key (60, first, second).
  static void cutWithPlane(StairsSupport& support, const Plane& plane, int first, int second);
};

// The path: the host's curve at the support's offsets and height. Also the reference faces along its sides.
class StairsSupportPathCurveLoopGStep : public StairsSupportGStep {
  RUNTIME_CLASS(StairsSupportPathCurveLoopGStep, GeomStep)
 public:
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;

 private:
  void addParents(const StairsSupport& support, SupportParents& parents) const override;
  Err generate(StairsSupport& support) override;
  Owner<CurveLoop> createSupportPathCurveLoop(const StairsSupport& support);
  Err createSideRefFaces(StairsSupport& support);
};

// The section swept along the path, with its free ends cut as the user chose.
class StairsSupportBaseGStep : public StairsSupportGStep {
  RUNTIME_CLASS(StairsSupportBaseGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  static Err createSupportGeometry(const StairsSupport& support, const CurveLoop& path, bool scaleProfile,
                                   Geometry& target);

 private:
  void addParents(const StairsSupport& support, SupportParents& parents) const override;
  Err generate(StairsSupport& support) override;
  void applySupportEndCuts(const StairsSupport& support, Geometry& body) const;
};

// Cuts or lengthens one end until it meets the support joined there.
class StairsSupportJoinEndGStep : public StairsSupportGStep {
  RUNTIME_CLASS(StairsSupportJoinEndGStep, GeomStep)
 public:
  explicit StairsSupportJoinEndGStep(int end = -1) : m_joinEnd(end) {}
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  int getJoinEnd() const { return m_joinEnd; }

 private:
  void addParents(const StairsSupport& support, SupportParents& parents) const override;
  Err generate(StairsSupport& support) override;
  Err joinTangentLineAndHelix(StairsSupport& support, const SupportJoint& joint);
  Err endAtNeighbour(StairsSupport& support, const SupportJoint& joint);
  void trimHorizontally(StairsSupport& support, const SupportJoint& joint) const;
  Err giveWayToNeighbours(StairsSupport& support, const SupportJoint& joint);
  Err goOnStraight(StairsSupport& support, const SupportJoint& joint, const Surface& cut);
  Err addStraightPiece(StairsSupport& support, Owner<GLine> line, const Surface& mitre);

  int m_joinEnd;
};

// Leaves of a carriage what lies under the treads.
class StairsSupportCutByHostFillerGStep : public StairsSupportGStep {
  RUNTIME_CLASS(StairsSupportCutByHostFillerGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::CutByFiller; }

 private:
  void addParents(const StairsSupport& support, SupportParents& parents) const override;
  Err generate(StairsSupport& support) override;
  Owner<Geometry> collectFillers(const StairsSupport& support, const Geometry& carriage);
};

// Cuts off what reaches below the floor and, if the user chose so, above the top of the stairs.
class StairsSupportTrimByPlaneGStep : public StairsSupportGStep {
  RUNTIME_CLASS(StairsSupportTrimByPlaneGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::TrimByPlane; }

 private:
  void addParents(const StairsSupport& support, SupportParents& parents) const override;
  Err generate(StairsSupport& support) override;
};

// The outline of the support's top, from which plans are drawn. It posts no failure.
class StairsSupportSide3DBoundaryCurveGStep : public StairsSupportGStep {
  RUNTIME_CLASS(StairsSupportSide3DBoundaryCurveGStep, GeomStep)
 public:
  void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const override;

 private:
  void addParents(const StairsSupport& support, SupportParents& parents) const override;
  Err generate(StairsSupport& support) override;
  void appendPieces(const GCurve& side, int boundary, CurveLoop& loop);
};

// The other components under whose treads a support reaches, each with the end of the support that does.
std::vector<std::pair<const StairsRunAndLanding*, int>> getHostsBeyond(const StairsSupport& support);
// An end of a support, and that of the next one that is not short.
struct SupportJoint {
  const StairsSupport &support, &neighbour;
  SupportCurveEnd own, other;

  static std::optional<SupportJoint> at(const StairsSupport& support, int end);  // none while a path is missing
  std::optional<SupportJoin> join() const;  // none when the end stays as it was swept
};
// Ends a swept body on the surface in place of that cap. False, with the body as it was, when that cannot be done.
bool replaceSweptCap(Geometry& body, const Face* cap, const Surface& surface);
// The start (end 0) or end cap of what the generator has swept along the curve with that id.
Face* findSweptCap(Geometry& body, const GeomGenerator& generator, int end, std::uint32_t curveId);
