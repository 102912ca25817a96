/*
 * Keeps the nodes of work that each asked element answered with, and an index from an atom to the
 * nodes that compute, read or await it. Changes are only noted as they come; update turns them
 * into the elements to ask anew, ask collects their nodes and setNodes swaps these into the index.
 * A mention is stored in the entry of the element whose atom it names, so an entry can point at
 * nodes of other elements. Nodes must therefore leave the index before they are destroyed, and
 * what forms a mention's key must stay unchanged while it is entered.
 */
#include "TolvaneDB/RegenGraph.h"

#include <tuple>

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/RegenHelper.h"

// -- Nodes

bool RegenNode::isSolid() const {
  return isGeometry() && (geomType == GeomStepType::SolidBase || geomType == GeomStepType::CutByFiller ||
                          geomType == GeomStepType::TrimByPlane);
}

// The step object and the round's marks are left out: setNodes relies on this to keep a node, and
// its mentions in the index, when only the step object is new.
bool RegenNode::isSameAs(const RegenNode& other) const {
  return kind == other.kind && place == other.place && atom == other.atom && stepClass == other.stepClass &&
         geomType == other.geomType && isNecessaryForFinish == other.isNecessaryForFinish && parents == other.parents &&
         orderOnlyParents == other.orderOnlyParents;
}

// Cuts by neighbours, then trims, come after everything else that is free.
static int stageOf(const RegenNode& node) {
  if (!node.isGeometry()) return 0;
  return node.geomType == GeomStepType::CutByFiller ? 1 : node.geomType == GeomStepType::TrimByPlane ? 2 : 0;
}

static int rankOf(const RegenNode& node) {
  if (node.isDoNothing) return 0;
  if (node.kind == RegenNode::Kind::Finish) return 3;
  if (node.kind == RegenNode::Kind::Offered || (!node.isGeometry() && node.atom.kind == AtomKind::parameter)) return 1;
  return 2;
}

// The stage outweighs all else: a free cut of element 5 is (1, 2, 5, ...) and runs after a free
// finish of element 9 with (0, 3, 9, ...). Within one stage and rank the lower element goes first.
auto RegenNode::order() const { return std::tuple(stageOf(*this), rankOf(*this), element, kind, place); }
bool RegenNode::operator<(const RegenNode& other) const { return order() < other.order(); }

// -- What must be asked anew

void RegenGraph::onChanged(ElementId id) {
  if (id == m_lastChanged || !id.isValid()) return;  // setters announce again and again
  m_lastChanged = id;
  m_changed.insert(id);
}

void RegenGraph::onRemoved(ElementId id) {
  // Its own nodes leave the index first, so the mentions that remain are those of other elements.
  // They are put down by element, because their nodes may be replaced while this one is gone.
  setNodes(id, {}, {});
  if (const auto entry = m_entries.find(id); entry != m_entries.end())
    for (const Mention& mention : entry->second.mentions) m_readersOfDeleted[id].insert(mention.node->element);
  onChanged(id);
}

std::set<ElementId> RegenGraph::reachedByChanges() const {
  std::set<ElementId> reached = m_changed;
  reached.insert(m_toAsk.begin(), m_toAsk.end());
  // Only one step outward is taken. If element 7 belongs to group 3, a change of 7 reaches 3
  // through its tie, and a change of 3 reaches 7 through the mention that the tie left there.
  // Elements in m_toAsk do not spread at all.
  for (ElementId id : m_changed) {
    if (const auto readers = m_readersOfDeleted.find(id); readers != m_readersOfDeleted.end())
      reached.insert(readers->second.begin(), readers->second.end());
    const auto entry = m_entries.find(id);
    if (entry == m_entries.end()) continue;
    for (const Mention& mention : entry->second.mentions) reached.insert(mention.node->element);
    for (const auto& [other, role] : entry->second.ties)
      if (role == Role::Belongs) reached.insert(other);
  }
  return reached;
}

void RegenGraph::update(bool everything) {
  std::set<ElementId> toAsk = reachedByChanges();
  if (everything)
    for (const auto& [id, element] : m_document.elements()) toAsk.insert(id);
  for (ElementId id : toAsk) {
    Element* element = m_document.getElement(id);
    if (element) m_readersOfDeleted.erase(id);
    if (!element || element->isMoribund()) {
      if (element) m_moribund.insert(id);
      setNodes(id, {}, {});
    } else {
      Nodes nodes = ask(*element);
      setNodes(id, std::move(nodes), tiesOf(*element));
    }
  }
  forgetChanges();
}

void RegenGraph::forgetChanges() {
  m_changed.clear();
  m_toAsk.clear();
  // Without this the next change of that element would be dropped by onChanged, as if it were
  // already noted.
  m_lastChanged = {};
}

ElementIdSet RegenGraph::takeMoribund() {
  // Elements that changed since the last update may not have been asked yet, so they are looked at
  // here; after forgetChanges they would be missed.
  for (ElementId id : m_changed)
    if (const Element* element = m_document.getElement(id); element && element->isMoribund()) m_moribund.insert(id);
  return std::exchange(m_moribund, {});
}

std::vector<ElementId> RegenGraph::findStale() const {
  std::vector<ElementId> stale;
  const std::set<ElementId> askedNextTime = reachedByChanges();
  for (const auto& [id, element] : m_document.elements()) {
    if (askedNextTime.contains(id)) continue;
    const auto isSame = [](const auto& a, const auto& b) { return a->isSameAs(*b); };
    if (!std::ranges::equal(ask(*m_document.getElement(id)), nodesOf(id), isSame)) stale.push_back(id);
  }
  return stale;
}

// -- Asking an element

RegenGraph::Nodes RegenGraph::ask(Element& element) const {
  const ElementId id = element.getId();
  Nodes nodes;
  // The finish always stands in front; finishOf and setNodes rely on it. The reference stays good
  // while the vector grows, because each node has its own allocation.
  RegenNode& finish = *nodes.emplace_back(std::make_unique<RegenNode>());
  finish.element = id;
  finish.atom = Atom(AtomKind::element, id);
  Arr<Atom> parents;
  if (element.isAtomic()) {
    element.getParentsAtomic(parents);
    setParents(finish, std::move(parents), {});
    return nodes;
  }
  element.finishOrGetParents(&parents);  // parents appended before an error count
  setParents(finish, std::move(parents), {});

  OwnerArr<RegenStep> steps;
  element.getDetermRegenSteps(steps);
  int place = 0;
  for (Owner<RegenStep>& step : steps) {
    if (!step) continue;
    RegenNode& node = *nodes.emplace_back(std::make_unique<RegenNode>());
    node.kind = RegenNode::Kind::Listed;
    node.element = id;
    node.place = place++;
    setStep(node, std::shared_ptr<RegenStep>(step.relinquish()));
  }
  addGeometryNodes(element, nodes);
  return nodes;
}

void RegenGraph::setStep(RegenNode& node, std::shared_ptr<RegenStep> step) const {
  node.atom = step->getAtom();
  node.stepClass = step->getRuntimeClass_();
  node.isDoNothing = step->isDoNothingStep();
  Arr<Atom> parents, orderOnly;
  const ControlledDocAccess access(&m_document);
  // With an array to fill, execute names its parents; runStep passes null to have the work done.
  // The node's atom must be set by now, as setParents compares against it.
  step->execute(access, &parents);
  step->getOrderOnlyParents(access, orderOnly);
  setParents(node, std::move(parents), std::move(orderOnly));
  node.step = std::move(step);
}

// Bases, then cuts, then trims.
std::vector<RegenNode*> RegenGraph::solidsAmong(const Nodes& nodes) {
  std::vector<RegenNode*> solids;
  for (const auto& node : nodes)
    if (node->isSolid()) solids.push_back(node.get());
  std::ranges::stable_sort(solids, {}, &RegenNode::geomType);
  return solids;
}

// Each solid step waits for the one before it.
void RegenGraph::addGeometryNodes(const Element& element, Nodes& nodes) const {
  const ElementId id = element.getId();
  int place = 0;
  for (const Owner<GeomStep>& step : element.getGeomSteps().all()) {
    RegenNode& node = *nodes.emplace_back(std::make_unique<RegenNode>());
    node.kind = RegenNode::Kind::Geometry;
    node.element = id;
    node.place = place++;
    node.atom = Atom(AtomKind::geomStep, id, step->getNumber());
    node.stepClass = step->getRuntimeClass_();
    node.geomType = step->getGStepType();
    node.isNecessaryForFinish = step->isNecessaryParentOfFinish(&element);
    Arr<Atom> parents{Atom(AtomKind::redoGeometry, id)}, orderOnly;
    step->getParents(parents);
    step->getOrderOnlyParents(orderOnly);
    setParents(node, std::move(parents), std::move(orderOnly));
  }
  const std::vector<RegenNode*> solids = solidsAmong(nodes);
  // Base 4, cuts 6 and 7 and trim 5 become a chain: 6 awaits 4, 7 awaits 6 and 5 awaits 7. Being
  // order-only, the links make a step wait but do not wake it.
  for (std::size_t i = 1; i < solids.size(); ++i) solids[i]->orderOnlyParents.append(solids[i - 1]->atom);
}

// Replaces the atoms that stand for others, and drops the node's own one and the empty one.
void RegenGraph::setParents(RegenNode& node, Arr<Atom> parents, Arr<Atom> orderOnly) const {
  for (auto [from, to] : {std::pair(&parents, &node.parents), std::pair(&orderOnly, &node.orderOnlyParents)}) {
    for (const Atom& atom : *from) {
      if (atom.kind == 0 || atom == node.atom) continue;
      m_document.islands().beforeUseOf(atom.id);
      if (atom.kind == AtomKind::allOfElement && atom.third == 2) {
        to->append(Atom(AtomKind::element, atom.id));
        continue;
      }
      to->append(atom);
      // The atom stays and the solid steps are added to it: solidsDone of an element with solid
      // steps 1 and 3 yields three parents, so that the reader also waits for the nodes that
      // compute those steps.
      if (atom.kind != AtomKind::solidsDone && atom.kind != AtomKind::solidsDone2) continue;
      if (const Element* element = m_document.getElement(atom.id))
        for (const Owner<GeomStep>& step : element->getGeomSteps().all())
          if (step->isSolidStep()) to->append(Atom(AtomKind::geomStep, atom.id, step->getNumber()));
    }
  }
}

RegenGraph::Ties RegenGraph::tiesOf(Element& element) {
  Ties ties;
  if (element.getOwnerElemId().isValid()) ties.emplace_back(element.getOwnerElemId(), Role::Belongs);
  for (const Owner<Cell>& cell : element.getCells())
    if (const auto* membership = as<GroupMembership>(cell.get()))
      ties.emplace_back(membership->getGroupId(), Role::Belongs);
  if (const RegenHelper* helper = element.getRegenHelper()) {
    Arr<ElementId> ids;
    helper->getConstrainedElements(ids);
    for (ElementId id : ids) ties.emplace_back(id, Role::Constrains);
  }
  return ties;
}

// -- The index

bool RegenGraph::Mention::operator<(const Mention& other) const {
  if (kind != other.kind) return kind < other.kind;
  if (third != other.third) return third < other.third;
  if (role != other.role) return role < other.role;
  // A key without a node sorts before all others of its atom and role, which lets lower_bound in
  // forEach find the first of them.
  if (!node || !other.node) return other.node != nullptr;
  if (node->element != other.node->element) return node->element < other.node->element;
  return node->kind != other.node->kind ? node->kind < other.node->kind : node->place < other.node->place;
}

const RegenGraph::Nodes& RegenGraph::nodesOf(ElementId id) const {
  static const Nodes none;
  const auto entry = m_entries.find(id);
  return entry == m_entries.end() ? none : entry->second.nodes;
}

RegenNode* RegenGraph::finishOf(ElementId id) const {
  const Nodes& nodes = nodesOf(id);
  // An entry can exist without nodes, when others merely name the element, or with an offered node
  // in front.
  return nodes.empty() || nodes.front()->kind != RegenNode::Kind::Finish ? nullptr : nodes.front().get();
}

std::vector<ElementId> RegenGraph::namedBy(ElementId id) const {
  std::vector<ElementId> ids;
  const auto entry = m_entries.find(id);
  if (entry == m_entries.end()) return ids;
  const auto add = [&](ElementId other) {
    if (const auto at = std::ranges::lower_bound(ids, other); other != id && (at == ids.end() || *at != other))
      ids.insert(at, other);
  };
  for (const auto& node : entry->second.nodes) {
    add(node->atom.id);
    for (const Atom& atom : node->parents) add(atom.id);
    for (const Atom& atom : node->orderOnlyParents) add(atom.id);
  }
  for (const auto& [other, role] : entry->second.ties) add(other);
  return ids;
}

std::vector<ElementId> RegenGraph::constrainedBy(ElementId id) const {
  std::vector<ElementId> ids;
  // Ties are entered at the other element under kind 0, hence this key. The result is a copy,
  // which lets the caller add offered nodes while it goes through the list.
  forEach({0, id}, Role::Constrains, [&](const RegenNode& node) { ids.push_back(node.element); });
  std::sort(ids.begin(), ids.end());
  return ids;
}

void RegenGraph::enter(const Atom& atom, Role role, RegenNode& node, bool on) {
  // Entering makes an entry even for an element that has no nodes yet, so that a later change of
  // it finds its readers. Leaving never makes one.
  const Mention mention{atom.kind, atom.third, role, &node};
  if (on)
    m_entries[atom.id].mentions.insert(mention);
  else if (const auto entry = m_entries.find(atom.id); entry != m_entries.end())
    entry->second.mentions.erase(mention);
}

void RegenGraph::enterAtoms(RegenNode& node, bool on) {
  enter(node.atom, Role::Computes, node, on);
  for (const Atom& atom : node.parents) enter(atom, Role::Reads, node, on);
  for (const Atom& atom : node.orderOnlyParents) enter(atom, Role::Awaits, node, on);
}

// A node that is answered as before stays in the index and gets the new step object.
void RegenGraph::setNodes(ElementId id, Nodes nodes, Ties ties) {
  const auto enterAll = [&](Entry& entry, bool on) {
    for (const auto& node : entry.nodes) enterAtoms(*node, on);
    for (const auto& [other, role] : entry.ties) enter({0, other}, role, *entry.nodes.front(), on);
  };
  // The reference survives the insertions that enter makes for other elements: an unordered_map
  // may rehash but does not move its values.
  Entry& entry = m_entries[id];
  const bool isAlike = !nodes.empty() && entry.nodes.size() == nodes.size() && entry.ties == ties;
  // The finish must be alike too, because the ties are entered under its address; replacing it
  // here would leave them pointing at a destroyed node.
  if (isAlike && entry.nodes.front()->isSameAs(*nodes.front())) {
    // Take finish, listed 0, listed 1, geometry 0 as the old nodes and finish, listed 0, geometry
    // 0, geometry 1 as the new ones. The new node at index 2 has the kind and place of the old one
    // at 3, so both old ones must be out before either new one enters.
    std::vector<std::size_t> changed;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
      if (entry.nodes[i]->isSameAs(*nodes[i])) {
        entry.nodes[i]->step = std::move(nodes[i]->step);
      } else {
        enterAtoms(*entry.nodes[i], false);
        changed.push_back(i);
      }
    }
    // The index tells nodes apart by kind and place, and a new one may have those of an old one further on.
    for (const std::size_t i : changed) {
      entry.nodes[i] = std::move(nodes[i]);
      enterAtoms(*entry.nodes[i], true);
    }
    return;
  }
  // The old nodes go out of the index while they still exist, and the new ones enter once they are
  // stored, since ties need the stored finish. For that reason callers pass no ties when they pass
  // no nodes.
  enterAll(entry, false);
  entry.nodes = std::move(nodes);
  entry.ties = std::move(ties);
  enterAll(entry, true);
  if (entry.nodes.empty() && entry.mentions.empty()) m_entries.erase(id);
}

RegenNode& RegenGraph::addOffered(std::shared_ptr<RegenStep> step, const Atom& offeredBy) {
  auto node = std::make_unique<RegenNode>();
  node->kind = RegenNode::Kind::Offered;
  node->element = step->getAtom().id;
  node->place = m_numOffered++;
  setStep(*node, std::move(step));
  if (offeredBy.kind != 0 && offeredBy != node->atom) node->orderOnlyParents.append(offeredBy);
  enterAtoms(*node, true);
  m_withOffered.push_back(node->element);
  return *m_entries[node->element].nodes.emplace_back(std::move(node));
}

void RegenGraph::dropOffered() {
  for (ElementId id : m_withOffered) {
    const auto entry = m_entries.find(id);
    if (entry == m_entries.end()) continue;
    std::erase_if(entry->second.nodes, [&](const std::unique_ptr<RegenNode>& node) {
      if (node->kind != RegenNode::Kind::Offered) return false;
      enterAtoms(*node, false);
      return true;
    });
  }
  m_withOffered.clear();
  m_numOffered = 0;
}
