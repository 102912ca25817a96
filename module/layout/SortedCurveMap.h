#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/CopyingOwner.h"
#include "Tarvek/Set.h"

class ControlledDocAccess;
class CurveArrayWrapper;
class CurveChain;

// A key that only T can make, for operations that only T may call.
template <class T>
class FriendOf {
  friend T;
  constexpr FriendOf() {}
};

// Where the curve of one segment of a chain is found.
class CurveData {
  RUNTIME_RECORD(CurveData, NoBase)
 public:
  CurveData() = default;
  CurveData(std::int64_t elementId, int curveIdx, int auxIdx)
      : m_id64(elementId), m_curveIdx(curveIdx), m_auxIdx(auxIdx) {}

  const std::int64_t& curveElemId() const { return m_id64; }
  int curveIdx() const { return m_curveIdx; }
  int auxIdx() const { return m_auxIdx; }
  bool followCopiedLine(const crs::Map<ElementId, ElementId>& newIds);  // false when that was not copied

  // The own curve in the array, else that of the sketch line, else null. Either argument may be null.
  const GCurve* getCurve(const ControlledDocAccess* doc, const CurveArrayWrapper* curves) const;

 private:
  std::int64_t m_id64 = -1;  // the sketch line
  int m_curveIdx = -1;       // in the chain's own curves
  int m_auxIdx = -1;         // given by the chain's builder: the input index of a riser curve
};

// The curves of one chain. A curve that is taken out leaves null, so indexes stay valid.
class CurveArrayWrapper {
  RUNTIME_RECORD(CurveArrayWrapper, NoBase)
 public:
  int acquireCurve(Owner<GCurve> curve);  // answers its index
  void acquireCurveInsteadOf(int index, Owner<GCurve> curve);
  GCurve* getCurveByIdx(int index);
  const GCurve* getCurveByIdx(int index) const;
  Owner<GCurve> relinquishCurveByIdx(int index);
  int size() const { return o_curves.count(); }
  void swap(CurveArrayWrapper& other) { o_curves.swap(other.o_curves); }

 private:
  Arr<CopyingOwner<GCurve>> o_curves;
};

// Segment index to the data of the segment, with the chain's own curves.
class SortedCurveMap {
  RUNTIME_RECORD(SortedCurveMap, NoBase)
 public:
  using Map = crs::Map<int, CurveData>;

  SortedCurveMap() = default;
  SortedCurveMap(const SortedCurveMap&) = default;
  SortedCurveMap(SortedCurveMap&&) noexcept = default;
  // Puts the curves in segment order: the curve of the k-th segment gets index k.
  SortedCurveMap& operator=(const SortedCurveMap& other);
  SortedCurveMap& operator=(SortedCurveMap&&) noexcept = default;

  auto begin() { return m_impl.begin(); }
  auto begin() const { return m_impl.begin(); }
  auto end() { return m_impl.end(); }
  auto end() const { return m_impl.end(); }
  auto rbegin() { return m_impl.rbegin(); }
  auto rbegin() const { return m_impl.rbegin(); }
  auto rend() { return m_impl.rend(); }
  auto rend() const { return m_impl.rend(); }
  auto find(int segment) { return m_impl.find(segment); }
  auto find(int segment) const { return m_impl.find(segment); }
  const CurveData* getCurveData(int segment) const { return m_impl.lookup(segment); }
  // The segment must exist.
  const CurveData& operator[](int segment) const;
  CurveArrayWrapper& getCurveFactory() { return m_curveFactory; }
  const CurveArrayWrapper& getCurveFactory() const { return m_curveFactory; }
  int size() const { return static_cast<int>(m_impl.size()); }
  bool empty() const { return m_impl.empty(); }

  void insert(FriendOf<CurveChain>, int segment, const CurveData& data) { m_impl[segment] = data; }
  void erase(FriendOf<CurveChain>, Map::iterator at) { m_impl.erase(at); }
  void erase(FriendOf<CurveChain>, Map::iterator first, Map::iterator last) { m_impl.erase(first, last); }
  void clear() { m_impl.clear(); }  // the curves stay
  void swap(SortedCurveMap& other);

 private:
  Map m_impl;
  CurveArrayWrapper m_curveFactory;
};
