#pragma once
#include "Orbisk/GeomGenerator.h"
#include "Orbisk/SolidBody.h"
#include "Orbisk/SolidBuilders.h"
#include "Orbisk/TessEpsCntrl.h"

struct CutWithPlaneOptions {
  int faceTag = noGeomId;  // of the cut face
  bool makesCapFace = true;
  bool keepSide = false;  // the side to which the normal points stays, whatever this says
};

class Geometry;

// How the solid of a geometry was made: a sweep, and what was done to it since. It lets an end be replaced, see
// SewShell. Copies in memory share it; documents do not hold it.
struct SolidRecipe {
  SweepRecipe sweep;
  std::vector<std::pair<FaceHist, int>> ids;  // of the sweep's faces
  std::vector<std::function<Err(Geometry&)>> changes;
};
using SolidRecipePtr = std::shared_ptr<const SolidRecipe>;

// Bodies and loose faces of one element. Operations that fail leave it as it was. Faces and edges handed out are valid
// until the next operation; what shall be found again is found by its id, which the generator gives.
class Geometry : public GNode {
  RUNTIME_CLASS(Geometry, GNode)
 public:
  explicit Geometry(const TessEpsCntrl& control = {});
  ~Geometry() override;
  int kindNumber() const override { return 29; }
  void fieldsReplaced() override;
  // The faces, then the edges.
  int numSubNodes() const override;
  using GNode::getSubNode;
  const GNode* getSubNode(int i) const override;
  Outline computeOwnOutline(const Trf& placement) const override;

  // Without a generator new faces have no id. The generator is not owned.
  GeomGenerator* getGeomGenerator() const { return m_generator; }
  void setGeomGenerator(GeomGenerator* generator) { m_generator = generator; }
  const TessEpsCntrl& getTessEpsCntrl() const { return m_control; }
  double getVertexTol() const { return m_control.tolerance(); }

  bool geomIsEmpty() const { return m_solid.isEmpty() && m_looseFaces.empty(); }
  // Those of the solids as built, then the loose ones.
  std::vector<Face*> getFaces();
  std::vector<const Face*> getFaces() const;
  Face* findFace(int id);
  const Face* findFace(int id) const { return const_cast<Geometry*>(this)->findFace(id); }
  std::vector<Edge*> getAllEdges();
  std::vector<const Edge*> getAllEdges() const;
  std::vector<Edge*> getEdgesOfFace(const Face& face);
  // The first valid one across the face's edges.
  ElementId getFaceRenderStyleIdFromNeighborFaces(const Face& face) const;

  // Takes everything over and leaves the other one empty. Bodies stay side by side.
  void transferContent(Geometry& from);
  // Ids stay, or every face gets a new one from the generator that remembers the old id and the index.
  Owner<Geometry> copy(GeomGenerator* generator = nullptr, unsigned flags = 0, int index = -1) const;
  // Likewise with the own generator; index -1 keeps the ids.
  Err addCopyOfGeometry(const Geometry& other, int index = -1, int = -1);
  Err transform(const Trf& trf) override;
  Err move(const XYZ& vector);
  void clear();

  // Loose faces. The key gives the face its id.
  Face* acquireFace(Owner<Face> face, const FaceHist* hist = nullptr);
  Face* addFace(const CurveLoop& loop, const Plane* plane = nullptr, const FaceHist* hist = nullptr);
  Face* addFace(const OwnerArr<CurveLoop>& loops, const Plane* plane = nullptr, const FaceHist* hist = nullptr);
  // The sheet that the curve sweeps over along the vector.
  Face* addExtrudedFace(const GCurve& curve, const XYZ& vector, const FaceHist* hist = nullptr, int tag = noGeomId);

  std::optional<Outline> computeBBox() const;
  Err computeVolume(double& volume) const;
  bool validate(int type = 1) const;  // slow
  int numSolids() const;

  void setGeometryTag(GeomGenerator& generator, const CurveHist& hist);

  // Solids. The lower face gets the key (kind a, i, -1), the upper one (kind b, j, -1), a side (3, curve id, i). Kind
  // -1 stands for 1 and 2.
  Err extrudeCurveLoop(const CurveLoop& loop, const XYZ& direction, double height, int kindA, int kindB, int i, int j,
                       ElementId style, ElementId material);
  // The loops are first brought along the direction onto the plane square to it through the point.
  Err extrudeProjCurveLoops(const OwnerArr<CurveLoop>& loops, const XYZ& direction, double length, const XYZ& reference,
                            const XYZ& point, int kindA, int kindB, int i, int j, ElementId style, ElementId material);
  // Between two planar faces, which bring their ids and materials.
  Err extrudeCurveLoopsBetweenFaces(const CurveLoop& loop, const XYZ& direction, const Face& lower, const Face& upper,
                                    int i, int j);
  // The one loose face becomes a solid along the direction, with its id on the face where it lies. Sides have the key
  // (3, tag of the loop's curve, index), the far end (2, index, -1).
  Err extrudeOpenShell(const XYZ& direction, double height, int index);
  // Sheets over the lines of a loop, named like the sides of a prism.
  Err extrudeShellFromCurveLoop(const CurveLoop& loop, const XYZ& direction, double length, int index);
  // What lies on the side to which the normal points stays, of solids and of loose faces. A plane that misses is
  // no error and gives no cap.
  Err cutWithPlaneInPlace(const Plane& plane, const CutWithPlaneOptions& options = {}, Face** cap = nullptr);

  // For the operations of this layer.
  const SolidBody& getSolidBody() const { return m_solid; }
  SolidBody& getSolidBody() { return m_solid; }
  Err takeSolid(std::optional<BuiltSolid> built, ElementId style, ElementId material);
  const SolidRecipePtr& getRecipe() const { return m_recipe; }
  void setRecipe(SolidRecipePtr recipe) { m_recipe = std::move(recipe); }
  // Adds a change that was made to the solid to its recipe, if it has one.
  void noteChange(std::function<Err(Geometry&)> change);

 private:
  int idFor(const FaceHist& hist);
  std::optional<OwnerArr<Face>> cutLooseFaces(const Plane& plane) const;

  TessEpsCntrl m_control;
  GeomGenerator* m_generator = nullptr;
  SolidBody m_solid;
  OwnerArr<Face> m_looseFaces;
  SolidRecipePtr m_recipe;
};

// Ids live with their generators: a dropped body leaves nothing behind.
inline void cleanGeometryFromGeomTable(Geometry&) {}

// Second attempts at a cut that failed, which this host does without: no face has several
// outer loops, and sheets split no solids.
inline Err splitDisjoinContoursInGeometry(Geometry&) { return ErrCode::ok; }
inline Err splitFacesWithGeom(Geometry&, const Geometry& /*sheet*/, std::vector<std::pair<Face*, Face*>>& /*halves*/) {
  return ErrCode::failed;
}

// One geometry a solid, with its ids.
OwnerArr<Geometry> splitGeometryComponents(const Geometry& geometry);

// Unites the second body with the first, takes it away, or leaves the common part. Faces keep their ids; where two fall
// together the first body's stay.
Err booleanSolidsCopySecondOperand(Geometry& first, const Geometry& second, BooleanKind kind);
// The same; the second body is empty afterwards.
Err booleanSolidsAbsorbSecondOperand(Geometry& first, Geometry& second, BooleanKind kind);
// Many bodies in one go, which is several times faster than one by one. They are empty afterwards.
Err uniteSolids(Geometry& target, OwnerArr<Geometry>& bodies);

// Edges whose faces meet flatter than the angle (radians) get the hidden type. All faces, or edges between the given.
void hideEdgesBetweenTangentFaces(Geometry& geometry, const std::vector<const Face*>* faces, double angle);
