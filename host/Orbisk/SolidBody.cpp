/*
 * Keeps the faces and edges of a body in step with its kernel shape by place alone: entry i of a
 * list stands for face or edge i. Faces are made with the body, edges only when getEdges is first
 * called. After a change of shape or a copy, link points all entries to the right shape and place
 * again. The static derive builds a body from an operation's result and hands on what the source
 * faces and edges carried.
 */
#include "Orbisk/SolidBody.h"

#include "Orbisk/SolidShapeField.h"

RUNTIME_CLASS_IMPL(Edge, 1, makeADDEntry("m_active", &Self::m_active),
                   makeADDEntry("m_hiddenStretches", &Self::m_hiddenStretches, Measure::Place))
RUNTIME_CLASS_IMPL(SolidBody, 1, makeADDEntry("m_shape", &Self::m_shape), makeADDEntry("m_faces", &Self::m_faces),
                   makeADDEntry("m_edges", &Self::m_edges))

Owner<GCurve> Edge::convertToCrv() const {
  Owner<GCurve> curve = m_solid->readEdge(m_index);
  curve->assignGInfo(*this);
  return curve;
}

XYZ Edge::getEnd(int end) const { return m_solid->readEdge(m_index)->getEnd(end); }

std::vector<Interval> Edge::getShownStretches() const {
  if (getVisibleType() != VisibleType::Shown) return {};
  // The empty gap at 1 closes the last stretch. With 0.2 to 0.5 hidden, the result is 0 to 0.2 and
  // 0.5 to 1.
  std::vector<Interval> hidden{{1, 1}}, shown;
  for (std::size_t i = 0; i + 1 < m_hiddenStretches.size(); i += 2)
    hidden.push_back({m_hiddenStretches[i], m_hiddenStretches[i + 1]});
  std::ranges::sort(hidden, {}, &Interval::start);
  double from = 0;
  for (const Interval& gap : hidden) {
    if (gap.start > from + almostZero) shown.push_back({from, gap.start});
    // The maximum matters where gaps overlap: a short one inside a longer one must not move the
    // start back.
    from = std::max(from, gap.end);
  }
  return shown;
}

// Counts within the faces at this edge, not those of the body. Beyond the last one, as on an open
// border, it gives a default XYZ.
XYZ Edge::getFaceNormal(int i) const {
  const std::vector<int> faces = m_solid->facesOfEdge(m_index);
  return i < static_cast<int>(faces.size()) ? m_solid->normalAt(faces[static_cast<std::size_t>(i)], m_index) : XYZ();
}

SolidBody::SolidBody(SolidShapePtr shape) : m_shape(std::move(shape)) {
  m_faces.reserve(static_cast<std::size_t>(m_shape->numFaces()));
  for (int i = 0; i < m_shape->numFaces(); ++i) m_faces.append(makeOwner<Face>(m_shape, i));
}

SolidBody SolidBody::copy() const {
  SolidBody copy;
  engine::assignParts(s_GetARunTimeClass(), &copy, this);
  // Edges point to faces directly, so those of the copy must be led to the copy's own faces.
  copy.link();
  return copy;
}

bool SolidBody::isShared() const {
  // The body holds the shape once, and each linked face and edge once more: with 6 faces and 12
  // edges that makes 19. A 20th use belongs to somebody else.
  const std::size_t ownUses = 1 + m_faces.size() + m_edges.size();
  return m_shape->sharesParts() || static_cast<std::size_t>(m_shape.use_count()) > ownUses;
}

OwnerArr<Edge>& SolidBody::getEdges() {
  if (m_edges.empty() && m_shape) {
    m_edges.resize(static_cast<std::size_t>(m_shape->numEdges()));
    for (Owner<Edge>& edge : m_edges) edge = makeOwner<Edge>();
    link();
  }
  return m_edges;
}

// The new shape must have its faces, and its edges if they were made, in the same number and
// order, because the old entries are linked to it by place.
void SolidBody::replaceShape(SolidShapePtr shape) {
  m_shape = std::move(shape);
  link();
}

void SolidBody::append(SolidBody other) {
  if (other.isEmpty()) return;
  if (isEmpty()) {
    *this = std::move(other);
    return;
  }
  // Each face is known by its place, and the other body may hold the very faces that this one has.
  if (other.isShared()) other.m_shape = other.m_shape->transformed({});
  // The list of edges is either empty or complete. If one body has edges, both need them before
  // the lists are joined.
  if (hasEdgeData() || other.hasEdgeData()) {
    getEdges();
    for (Owner<Edge>& edge : other.getEdges()) m_edges.append(std::move(edge));
  }
  // They go on reading the shapes that they came with: a body more costs the same however many there are.
  for (Owner<Face>& face : other.m_faces) m_faces.append(std::move(face));
  // This body's solids come first, as in the lists of faces and edges above.
  m_shape = joinShapes({m_shape, other.m_shape});
}

bool SolidBody::isConsistent() const {
  if (!m_shape) return m_faces.empty() && m_edges.empty();
  // Missing edges are no error, as they may not have been asked for yet.
  return m_faces.count() == m_shape->numFaces() && (m_edges.empty() || m_edges.count() == m_shape->numEdges());
}

void SolidBody::link() {
  for (std::size_t i = 0; i < m_faces.size(); ++i) m_faces[i]->linkTo(m_shape, static_cast<int>(i));
  for (std::size_t i = 0; i < m_edges.size(); ++i) {
    Edge& edge = *m_edges[i];
    edge.m_solid = m_shape;
    edge.m_index = static_cast<int>(i);
    // Without this a second call would add the same faces again.
    edge.m_faces.clear();
    for (int face : m_shape->facesOfEdge(edge.m_index))
      edge.m_faces.push_back(m_faces[static_cast<std::size_t>(face)].get());
  }
}

// The operands must come in the order in which the operation counted them.
SolidBody SolidBody::derive(DerivedShape derived, const std::vector<const SolidBody*>& operands) {
  std::vector<const Face*> faces;
  std::vector<const Edge*> edges;
  for (const SolidBody* operand : operands) {
    for (const Owner<Face>& face : operand->m_faces) faces.push_back(face.get());
    // An operand without edge data still fills its places with null. If the first has 12 edges and
    // no data, edge 3 of the second stays number 15.
    for (int i = 0; !derived.edges.empty() && i < operand->m_shape->numEdges(); ++i)
      edges.push_back(operand->hasEdgeData() ? operand->m_edges[static_cast<std::size_t>(i)].get() : nullptr);
  }
  // Null for -1 and for numbers behind the last operand, such as that of a cut face; such parts
  // keep their defaults.
  const auto source = [](const auto& list, int i) {
    return i >= 0 && i < static_cast<int>(list.size()) ? list[static_cast<std::size_t>(i)] : nullptr;
  };
  SolidBody body(std::move(derived.shape));
  for (std::size_t i = 0; i < body.m_faces.size(); ++i)
    if (const Face* from = source(faces, derived.faces[i])) body.m_faces[i]->assignNodeData(*from);
  if (!derived.edges.empty()) body.getEdges();
  for (std::size_t i = 0; i < derived.edges.size(); ++i)
    if (const Edge* from = source(edges, derived.edges[i])) {
      Edge& edge = *body.m_edges[i];
      edge.assignGInfo(*from);
      edge.m_active = from->m_active;
      // One that was hidden between two smooth faces may end one of them at a face of the other operand.
      const bool hasNewFace = std::ranges::any_of(body.m_shape->facesOfEdge(static_cast<int>(i)), [&](int face) {
        // A face without a source does not count as new here; only one known to come from a face
        // that the old edge did not border does.
        const Face* its = source(faces, derived.faces[static_cast<std::size_t>(face)]);
        return its && std::ranges::find(from->m_faces, its) == from->m_faces.end();
      });
      if (hasNewFace) edge.setVisibleType(VisibleType::Shown);
    }
  return body;
}
