#include "Orbisk/GeomGenerator.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"

RUNTIME_CLASS_IMPL(GeomIdCounter, 1, makeADDEntry("m_last", &Self::m_last))
RUNTIME_CLASS_IMPL(GeomTable, 1, makeADDEntry("m_keys", &Self::m_keys))
RUNTIME_CLASS_IMPL(GeomGenerator, 1, makeADDEntry("m_geomTable", &Self::m_geomTable))
RUNTIME_CLASS_TEST_ONLY(LocalGeomGenerator)

namespace {

enum Kind { Curve, Face, Edge };

GeomTable::Key keyOf(const CurveHist& h) { return {Curve, h.type, h.first, h.second, h.third, h.fourth}; }
GeomTable::Key keyOf(const FaceHist& h) { return {Face, h.type, h.first, h.second, -1, -1}; }
GeomTable::Key keyOf(const EdgeHist& h) { return {Edge, h.type, h.first, h.second, h.third, -1}; }

void read(const GeomTable::Key& k, CurveHist& out) { out = {k[1], k[2], k[3], k[4], k[5]}; }
void read(const GeomTable::Key& k, FaceHist& out) { out = {k[1], k[2], k[3]}; }
void read(const GeomTable::Key& k, EdgeHist& out) { out = {k[1], k[2], k[3], k[4]}; }

constexpr int anyType = -1;

template <class Hist>
Err histForId(const GeomTable& table, int id, int type, Hist& out) {
  const GeomTable::Key* key = table.getKey(id);
  if (!key || (*key)[0] != keyOf(out)[0] || (type != anyType && (*key)[1] != type)) return ErrCode::failed;
  read(*key, out);
  return ErrCode::ok;
}

bool matches(const GeomTable::Key& key, const GeomTable::Key& pattern) {
  if (key[0] != pattern[0]) return false;
  for (std::size_t i = 1; i < key.size(); ++i)
    if (pattern[i] != -1 && pattern[i] != key[i]) return false;
  return true;
}

template <class Hist>
std::vector<MatchingHist<Hist>> collect(const GeomTable& table, const Hist& pattern) {
  std::vector<MatchingHist<Hist>> found;
  const GeomTable::Key wanted = keyOf(pattern);
  for (const auto& [id, key] : table.entries()) {
    if (!matches(key, wanted)) continue;
    found.push_back({id, {}});
    read(key, found.back().hist);
  }
  return found;
}

}  // namespace

std::size_t GeomTable::Hash::operator()(const Key& key) const {
  std::size_t hash = 0;
  for (int part : key) hash = (hash ^ static_cast<unsigned>(part)) * 0x9E3779B97F4A7C15u;
  return hash ^ hash >> 32;
}

const std::unordered_map<GeomTable::Key, int, GeomTable::Hash>& GeomTable::ids() const {
  if (m_ids.size() != m_keys.size()) {
    m_ids.clear();
    for (const auto& [id, key] : m_keys) m_ids.emplace(key, id);
  }
  return m_ids;
}

int GeomTable::getId(const Key& key) const {
  const auto found = ids().find(key);
  return found == m_ids.end() ? noGeomId : found->second;
}

bool GeomTable::add(int id, const Key& key) {
  if (ids().count(key) || !m_keys.emplace(id, key).second) return false;
  m_ids.emplace(key, id);
  return true;
}

bool GeomTable::replace(const Key& before, const Key& after) {
  const int id = getId(before);
  if (id == noGeomId || getId(after) != noGeomId) return false;
  m_keys[id] = after;
  m_ids.erase(before);
  m_ids.emplace(after, id);
  return true;
}

int GeomGenerator::update(const GeomTable::Key& key) {
  if (const int known = m_geomTable.getId(key); known != noGeomId) return known;
  if (!m_counter) return dbgWarnAnd(noGeomId, __FILE__, __LINE__, "A geometry generator without a counter of ids.");
  const int id = m_counter->next();
  m_geomTable.add(id, key);
  return id;
}

int GeomGenerator::updateForCurve(const GNode*, const CurveHist& hist) { return update(keyOf(hist)); }
int GeomGenerator::updateForFace(const GNode*, const FaceHist& hist) { return update(keyOf(hist)); }
int GeomGenerator::updateForEdge(const GNode*, const EdgeHist& hist) { return update(keyOf(hist)); }
int GeomGenerator::getCurveId(const CurveHist& hist) const { return m_geomTable.getId(keyOf(hist)); }
int GeomGenerator::getFaceId(const FaceHist& hist) const { return m_geomTable.getId(keyOf(hist)); }

Err GeomGenerator::getCurveHistForId(int id, CurveHist& out) const { return histForId(m_geomTable, id, anyType, out); }
Err GeomGenerator::getFaceHistForId(int id, FaceHist& out) const { return histForId(m_geomTable, id, anyType, out); }
Err GeomGenerator::getCurveHistForIdAndType(int id, int type, CurveHist& out) const {
  return histForId(m_geomTable, id, type, out);
}
Err GeomGenerator::getFaceHistForIdAndType(int id, int type, FaceHist& out) const {
  return histForId(m_geomTable, id, type, out);
}
Err GeomGenerator::getEdgeHistForIdAndType(int id, int type, EdgeHist& out) const {
  return histForId(m_geomTable, id, type, out);
}

void GeomGenerator::listFace(int id, const FaceHist& hist) { m_geomTable.add(id, keyOf(hist)); }

Err GeomGenerator::replaceCurveHist(const CurveHist& before, const CurveHist& after) {
  return m_geomTable.replace(keyOf(before), keyOf(after)) ? ErrCode::ok : ErrCode::failed;
}

void GeomGenerator::replaceCurveHists(const std::vector<std::pair<CurveHist, CurveHist>>& changes) {
  const auto aside = [](CurveHist hist) { return hist.type = ~hist.type - 1, hist; };  // no builder's type is below -1
  for (const auto& [before, after] : changes) replaceCurveHist(before, aside(before));
  for (const auto& [before, after] : changes) replaceCurveHist(aside(before), after);
}

void GeomGenerator::copyHistory(const GeomGenerator& from) {
  for (const auto& [id, key] : from.m_geomTable.entries()) m_geomTable.add(id, key);
  if (m_counter) m_counter->skipTo(from.getMaxId());
}

std::vector<MatchingHist<CurveHist>> MatchingCurveHistTableIter(const GeomGenerator& generator,
                                                                const CurveHist& pattern) {
  return collect(generator.getGeomTable(), pattern);
}
std::vector<MatchingHist<FaceHist>> MatchingFaceHistTableIter(const GeomGenerator& generator, const FaceHist& pattern) {
  return collect(generator.getGeomTable(), pattern);
}
