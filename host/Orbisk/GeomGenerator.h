#pragma once
#include <array>
#include <unordered_map>

#include "Tarvek/AObject.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"

class GNode;

inline constexpr int noGeomId = -1;

// Keys by which generated geometry finds its id again after each regeneration: a type and indexes that the builders
// choose; -1 = unused, and "any" in a pattern. Points and whole bodies use curve keys.
struct CurveHist {
  int type = -1, first = -1, second = -1, third = -1, fourth = -1;
  bool operator==(const CurveHist&) const = default;
};
struct FaceHist {
  int type = -1, first = -1, second = -1;
  bool operator==(const FaceHist&) const = default;
};
struct EdgeHist {
  int type = -1, first = -1, second = -1, third = -1;
  bool operator==(const EdgeHist&) const = default;
};

// The face types that the builders of solids write.
namespace FaceHistType {
inline constexpr int startCap = 1;  // first path curve
inline constexpr int endCap = 2;    // last path curve
inline constexpr int side = 3;      // profile curve, path curve; of a prism: outline curve, index
inline constexpr int copyOf = 5;    // source face, index
inline constexpr int sameAs = 12;   // a face whose key stands in another table
}  // namespace FaceHistType

// Hands out the ids of one element's curves, points, edges and faces, from 1. Stored with the element.
class GeomIdCounter {
  RUNTIME_RECORD(GeomIdCounter, NoBase)
 public:
  int next() { return ++m_last; }
  void skipTo(int id) { m_last = id > m_last ? id : m_last; }

 private:
  int m_last = 0;
};

// Ids and keys, each found by the other. The first number of a key tells curves, faces and edges apart.
class GeomTable {
  RUNTIME_RECORD(GeomTable, NoBase)
 public:
  using Key = std::array<int, 6>;

  int getId(const Key& key) const;  // or noGeomId
  const Key* getKey(int id) const { return m_keys.lookup(id); }
  bool add(int id, const Key& key);  // false when either is there
  bool replace(const Key& before, const Key& after);
  int getMaxId() const { return m_keys.empty() ? noGeomId : m_keys.rbegin()->first; }
  const crs::Map<int, Key>& entries() const { return m_keys; }
  void compress() const {}  // holds no gaps

 private:
  struct Hash {
    std::size_t operator()(const Key& key) const;
  };
  const std::unordered_map<Key, int, Hash>& ids() const;

  crs::Map<int, Key> m_keys;
  mutable std::unordered_map<Key, int, Hash> m_ids;  // made on demand after loading
};

// Gives geometry ids that survive regeneration, saving and copying: an equal key has an equal id for ever. Every
// geometry step is one; the counter belongs to the element and outlives it.
class GeomGenerator : public AObject {
  RUNTIME_CLASS(GeomGenerator, AObject)
 public:
  void setIdCounter(GeomIdCounter* counter) { m_counter = counter; }

  // The id of the key, new when it was unknown. The node is not kept; the caller writes the id into it.
  int updateForCurve(const GNode* curve, const CurveHist& hist);
  int updateForPoint(const GNode* point, const CurveHist& hist) { return updateForCurve(point, hist); }
  int updateForFace(const GNode* face, const FaceHist& hist);
  int updateForEdge(const GNode* edge, const EdgeHist& hist);
  // The id, or noGeomId; registers nothing.
  int getCurveId(const CurveHist& hist) const;
  int getFaceId(const FaceHist& hist) const;

  // The key of an id of this table; else an error, with the output untouched.
  Err getCurveHistForId(int id, CurveHist& out) const;
  Err getFaceHistForId(int id, FaceHist& out) const;
  Err getCurveHistForIdAndType(int id, int type, CurveHist& out) const;
  Err getFaceHistForIdAndType(int id, int type, FaceHist& out) const;
  Err getEdgeHistForIdAndType(int id, int type, EdgeHist& out) const;

  // The element's node that bears the id; null when it is gone.
  virtual const GNode* getGeomFromId(int) const { return nullptr; }

  // Lists a face that got its id elsewhere.
  void listFace(int id, const FaceHist& hist);
  Err replaceCurveHist(const CurveHist& before, const CurveHist& after);  // the id stays
  // All at once: the new key of one curve may be the old one of another. Of equal new keys the first one counts.
  void replaceCurveHists(const std::vector<std::pair<CurveHist, CurveHist>>& changes);
  // Takes over the keys, with their ids, that are unknown here.
  void copyHistory(const GeomGenerator& from);
  int getMaxId() const { return m_geomTable.getMaxId(); }
  const GeomTable& getGeomTable() const { return m_geomTable; }

  unsigned getReuseLevel() const { return m_reuseLevel; }
  void setReuseLevel(unsigned level) { m_reuseLevel = level; }

 private:
  int update(const GeomTable::Key& key);

  GeomTable m_geomTable;
  GeomIdCounter* m_counter = nullptr;
  unsigned m_reuseLevel = 0;
};

// A generator without an element, for a body that is thrown away.
class LocalGeomGenerator : public GeomGenerator {
  RUNTIME_CLASS(LocalGeomGenerator, GeomGenerator)
 public:
  LocalGeomGenerator() { setIdCounter(&m_ownCounter); }
  LocalGeomGenerator(const LocalGeomGenerator&) = delete;

 private:
  GeomIdCounter m_ownCounter;
};

// Walks the ids whose key matches a pattern, in rising order:
//   for (const auto& [id, hist] : MatchingFaceHistTableIter(generator, {FaceHistType::side, -1, pathId})) ...
template <class Hist>
struct MatchingHist {
  int id;
  Hist hist;
};
std::vector<MatchingHist<CurveHist>> MatchingCurveHistTableIter(const GeomGenerator& generator,
                                                                const CurveHist& pattern);
std::vector<MatchingHist<FaceHist>> MatchingFaceHistTableIter(const GeomGenerator& generator, const FaceHist& pattern);
inline std::vector<MatchingHist<FaceHist>> MatchingFaceTableIter(const GeomGenerator& generator,
                                                                 const FaceHist& pattern) {
  return MatchingFaceHistTableIter(generator, pattern);
}
