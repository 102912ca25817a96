#include "stairs/reference/ReferenceGeometry.h"

#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/Atom.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"

void assignCurveHist(GCurve& curve, GeomGenerator& generator, const CurveHist& hist) {
  curve.setId(static_cast<CurveId>(generator.updateForCurve(&curve, hist)));
}

void assignCurveHistKeys(CurveLoop* loop, GeomGenerator* generator, const Arr<int>& keys, CurveKey last,
                         bool isReference) {
  if (!loop || !generator) return;
  if (keys.size() >= 5) return warn("size of keyArr should be less than 5.");
  CurveHist hist;
  int* const places[] = {&hist.type, &hist.first, &hist.second, &hist.third, &hist.fourth};
  std::size_t place = 0;
  for (const int key : keys)
    if (key >= 0) *places[place++] = key;

  for (int i = 0; i < loop->numCurves(); ++i) {
    GCurve* curve = loop->getCurve(i);
    if (!curve) continue;
    const CurveId key = last == CurveKey::Position ? static_cast<CurveId>(i) : curve->getId();
    if (key == noCurveId) {
      warn("invalid curve tag");
      continue;
    }
    *places[place] = static_cast<int>(key);
    assignCurveHist(*curve, *generator, hist);
    if (isReference) curve->setFlag(ReferenceFlag::reference, true);
  }
}

void turnCurvesRound(GeomGenerator& generator, const std::vector<TurnedCurves>& rows) {
  std::vector<std::pair<CurveHist, CurveHist>> changes;
  for (const auto& [before, after, count] : rows) {
    int known = count;
    while (generator.getCurveId(before(known)) != noGeomId) ++known;
    for (int i = 0; i < known; ++i)
      changes.emplace_back(before(i), after(i < count ? count - 1 - i : known - 1 - (i - count)));
  }
  generator.replaceCurveHists(changes);
}

Owner<Face> makeReferenceFace(Owner<Surface> surface, GeomGenerator& generator, const FaceHist& hist) {
  if (!surface) return nullptr;
  auto face = makeOwner<Face>(std::move(surface));
  face->setTag(generator.updateForFace(face.get(), hist));
  return face;
}

Face* addWalkingSurface(Geometry& geometry, const CurveLoop& loop, GeomGenerator& generator, const FaceHist& hist) {
  if (loop.isEmpty()) return nullptr;
  const Plane plane(loop.first()->getEnd(0), zAxis);
  Face* face = geometry.addFace(loop, &plane);
  if (!face) return nullptr;
  face->setTag(generator.updateForFace(face, hist));
  face->setFlag(ReferenceFlag::walkingSurface, true);
  return face;
}

void appendLayoutAtoms(Arr<Atom>& parents, ElementId component) {
  parents.append(Atom(StairsComponentAtom::layoutInfo, component));
  parents.append(Atom(StairsComponentAtom::treadRunInfo, component));
}

void appendNode(Arr<const GNode*>& nodes, const GNode* node) {
  if (node) nodes.append(node);
}

void appendCurves(Arr<const GNode*>& nodes, const CurveLoop* loop) {
  if (!loop) return;
  for (const Owner<GCurve>& curve : loop->getCurveArray()) appendNode(nodes, curve.get());
}

void appendFaceWithEdges(Arr<const GNode*>& nodes, const Face* face) {
  if (!face) return;
  nodes.append(face);
  for (const Owner<CurveLoop>& loop : face->getEdgeLoops()) appendCurves(nodes, loop.get());
}
