#pragma once
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/RegenStep.h"

class ADocument;
class Element;

// A unit of work of a round: a step, a geometry step or the finish of an element, with the parents that it named when
// its element was last asked. A node of an atomic element is a finish.
struct RegenNode {
  enum class Kind { Listed, Geometry, Offered, Finish };

  Kind kind = Kind::Finish;
  ElementId element;
  int place = 0;                             // among the nodes of its kind
  Atom atom;                                 // what it computes
  const ARuntimeClass* stepClass = nullptr;  // none for a finish
  std::shared_ptr<RegenStep> step;           // listed and offered nodes
  bool isDoNothing = false;
  bool isNecessaryForFinish = false;
  GeomStepType geomType = GeomStepType::CurvesAndReferences;
  Arr<Atom> parents, orderOnlyParents;

  bool isGeometry() const { return kind == Kind::Geometry; }
  bool isSolid() const;
  // Whether both stand for the same work, each with a step object of its own.
  bool isSameAs(const RegenNode& other) const;
  // Of the free nodes the smallest runs first.
  bool operator<(const RegenNode& other) const;

  // How it stands in the running round; see Regeneration::Round.
  struct State {
    int round = 0;  // the rest is void in any other round
    int numRuns = 0, search = 0;
    bool isDue = false, hasRun = false, isDownstream = false, isLeftOver = false;
    const RegenNode* waitsFor = nullptr;
    std::vector<RegenNode*> waiting;
  } state;

 private:
  auto order() const;
};

// The nodes of all elements and who reads what. It outlives the rounds: an element is asked anew only when something
// changed that its answers may rest on. That is a change or a fired atom
// - of the element itself, of its owner and its groups, or of a member of its group,
// - of any element that its nodes name.
class RegenGraph {
 public:
  explicit RegenGraph(ADocument& document) : m_document(document) {}

  void onChanged(ElementId id);
  void onRemoved(ElementId id);
  // This one only. Also after each run of a step, whose object serves once.
  void askAnew(ElementId id) { m_toAsk.insert(id); }
  void update(bool everything);
  void forgetChanges();

  // Owned by the round; gone with dropOffered.
  RegenNode& addOffered(std::shared_ptr<RegenStep> step, const Atom& offeredBy);
  void dropOffered();

  const std::vector<std::unique_ptr<RegenNode>>& nodesOf(ElementId id) const;
  RegenNode* finishOf(ElementId id) const;
  // Those of the nodes that build the solid, in the order in which they run.
  static std::vector<RegenNode*> solidsAmong(const std::vector<std::unique_ptr<RegenNode>>& nodes);
  template <class F>
  void forEachComputing(const Atom& atom, F&& f) const {
    forEach(atom, Role::Computes, f);
  }
  template <class F>
  void forEachReader(const Atom& atom, F&& f) const {
    forEach(atom, Role::Reads, f);
  }
  template <class F>
  void forEachWaiting(const Atom& atom, F&& f) const {
    forEach(atom, Role::Awaits, f);
  }
  // All that may have to run after the node: what reads or awaits it, and the finish of its element.
  template <class F>
  void forEachNext(const RegenNode& node, F&& f) const {
    forEachReader(node.atom, f);
    forEachWaiting(node.atom, f);
    if (RegenNode* finish = finishOf(node.element)) f(*finish);
  }
  // The other elements whose atoms it names, or to which it is tied; rising.
  std::vector<ElementId> namedBy(ElementId id) const;
  // Elements that add steps when an atom of this one fires.
  std::vector<ElementId> constrainedBy(ElementId id) const;
  // Elements marked to die that changed since the last call, or were found when asked.
  ElementIdSet takeMoribund();

  // The elements whose nodes would answer otherwise if they were asked now, for tests. Empty, unless an answer rests on
  // something that the list above leaves out.
  std::vector<ElementId> findStale() const;

 private:
  // Belongs and Constrains tie an element to another one, without an atom.
  enum class Role { Computes, Reads, Awaits, Belongs, Constrains };
  // Those of one atom and role stand in the order of their nodes' elements, kinds and places.
  struct Mention {
    int kind;
    std::int64_t third;
    Role role;
    RegenNode* node;  // none comes before all
    bool operator<(const Mention& other) const;
  };
  using Nodes = std::vector<std::unique_ptr<RegenNode>>;  // the finish, listed, geometry, offered ones
  using Ties = std::vector<std::pair<ElementId, Role>>;
  struct Entry {
    Nodes nodes;
    Ties ties;                   // entered at the other elements under the finish
    std::set<Mention> mentions;  // of atoms of this element, by any node
  };
  struct HashId {
    std::size_t operator()(ElementId id) const { return std::hash<std::int64_t>()(id.asInteger64()); }
  };

  template <class F>
  void forEach(const Atom& atom, Role role, F&& f) const;
  std::set<ElementId> reachedByChanges() const;
  Nodes ask(Element& element) const;
  void setStep(RegenNode& node, std::shared_ptr<RegenStep> step) const;
  void addGeometryNodes(const Element& element, Nodes& nodes) const;
  void setParents(RegenNode& node, Arr<Atom> parents, Arr<Atom> orderOnly) const;
  static Ties tiesOf(Element& element);
  void setNodes(ElementId id, Nodes nodes, Ties ties);
  void enter(const Atom& atom, Role role, RegenNode& node, bool on);
  void enterAtoms(RegenNode& node, bool on);

  ADocument& m_document;
  std::unordered_map<ElementId, Entry, HashId> m_entries;
  // Who named a deleted element. Undo may bring it back, and they may not name it while it is gone.
  std::map<ElementId, std::set<ElementId>> m_readersOfDeleted;
  std::set<ElementId> m_changed, m_toAsk;
  ElementId m_lastChanged;
  ElementIdSet m_moribund;
  std::vector<ElementId> m_withOffered;
  int m_numOffered = 0;
};

template <class F>
void RegenGraph::forEach(const Atom& atom, Role role, F&& f) const {
  const auto entry = m_entries.find(atom.id);
  if (entry == m_entries.end()) return;
  const auto& mentions = entry->second.mentions;
  for (auto at = mentions.lower_bound({atom.kind, atom.third, role, nullptr});
       at != mentions.end() && at->kind == atom.kind && at->third == atom.third && at->role == role; ++at)
    f(*at->node);
}
