/*
 * Translates between the integer tags in the geometry step's table and the path curves, rails,
 * faces and balusters they stand for. Entries are keyed by a type and two numbers, and lookups are
 * chained: a path curve leads to its segments, a segment's tag and a rail index lead to a rail
 * curve, and that curve leads to its faces. getCurveTag may add entries, while retrieveCurveTag
 * only reads. The upgrade at the end turns path keys from element ids into sketch indexes, the
 * form in which getCurveElementIdFromTag reads them.
 */
#include "Tarvek/Checks.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "TolvaneDB/GeomStep.h"
#include "Velkin/Sketch.h"
#include "curves/CurveElemIdTable.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/path/RailingSweepSegment.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"

// How the curves, faces and balusters of a railing are found again after each generation.

int BaseRailingSym::getCurveTag(int type, int first, int second) const {
  GeomGenerator* generator = getBaseGStep();
  if (!generator) return warnAnd("Where is the Geometry of the railing symbol?", noGeomId);
  // A key without an id is about to change the table, so the symbol is touched first; a known key
  // leaves it untouched.
  if (generator->getCurveId({type, first, second}) == noGeomId) const_cast<BaseRailingSym*>(this)->preTouchElement();
  return generator->updateForCurve(nullptr, {type, first, second});
}

// Adds no entry: an unknown key gives noGeomId, by which the callers below skip curves that were
// not generated.
int BaseRailingSym::retrieveCurveTag(int type, int first, int second) const {
  const GeomGenerator* generator = getBaseGStep();
  return generator ? generator->getCurveId({type, first, second}) : warnAnd("invalid railing symbol GStep", noGeomId);
}

bool BaseRailingSym::usesIndexesForTags() const {
  return m_useIndexForStairsRailingTags && isWholeStairsOrRampHost(*RailingHostHelper::create(getBaseRailing()));
}

// -- Path curves

Err BaseRailingSym::getRailingPathAndReservePathTags(OwnerArr<CurveLoop>* loops) const {
  const BaseRailing* railing = getBaseRailing();
  return railing ? railing->getRailingPath(loops, railing->getUseCurveLoopsFromSketch(), false, true, this)
                 : ErrCode::failed;
}

ElementId BaseRailingSym::getCurveElementIdFromTag(int tag) const {
  const BaseRailing* railing = getBaseRailing();
  const Sketch* sketch = railing ? railing->getSketch() : nullptr;
  if (!sketch || tag < 0) return invalidElementId;
  if (railing->getUseCurveLoopsFromSketch()) return sketch->getCurveElementIdFromTag(tag);
  // Two successive tags share one sketch curve: 6 and 7 both lead to sketch tag 3.
  if (railing->is9XRailing()) return sketch->getCurveElementIdFromTag(tag / 2);
  CurveHist history;
  // For the other railings the sketch's tag is the first number of the table key, so the entry has
  // to be found first. A nonzero result means there is none.
  if (!getBaseGStep() || getBaseGStep()->getCurveHistForId(tag, history)) return invalidElementId;
  return sketch->getCurveElementIdFromTag(history.first);
}

ElementId BaseRailingSym::getCurveElementIdFromCurve(const GCurve& pathCurve) const {
  return getCurveElementIdFromTag(static_cast<int>(pathCurve.getId()));
}

ElementId BaseRailingSym::getCurveElementIdFromSegment(const RailingSweepSegment* segment) const {
  return segment ? getCurveElementIdFromCurve(*segment->getFlatCurve())
                 : warnAnd("Lack of RailingSweepSegment method argument.", invalidElementId);
}

// -- Rails

Err BaseRailingSym::getRailPathCurveTag(int railIndex, Arr<int>* tags) const {
  // Tags are appended without clearing the array, and an empty array at the end means failure, so
  // it should be empty when passed in.
  if (!tags) return warnAnd("pRailPathTags is not assigned.");
  const BaseRailing* railing = getBaseRailing();
  if (!getBaseGStep() || !railing) return warnAnd("Cannot retrieve GStep for the Railing instance!");
  OwnerArr<CurveLoop> loops;
  // The path is asked for even where indexes are used below, so a path that fails ends the search
  // in both cases.
  if (const Err err =
          railing->getRailingPath(&loops, railing->getUseCurveLoopsFromSketch(), !railing->is9XRailing(), true))
    return err;
  const auto appendRailCurves = [&](int pathCurve) {
    // The id of each segment entry becomes the first number of the rail's key. Segment id 12 and
    // rail index 1 look up {rail, 12, 1}; a segment without that rail is passed over.
    for (const auto& segment : MatchingCurveHistTableIter(*getBaseGStep(), {RailingCurveType::segment, pathCurve}))
      if (const int tag = retrieveCurveTag(RailingCurveType::rail, segment.id, railIndex); tag != noGeomId)
        tags->append(tag);
  };
  if (usesIndexesForTags()) {
    appendRailCurves(-1);  // any
  } else {
    for (const Owner<CurveLoop>& loop : loops)
      for (const Owner<GCurve>& curve : loop->getCurveArray())
        if (curve->getId() != noCurveId) appendRailCurves(static_cast<int>(curve->getId()));
  }
  return tags->empty() ? ErrCode::failed : ErrCode::ok;
}

Err BaseRailingSym::getRailFaceTagsFromGeometry(int railIndex, Arr<int>* faceTags) const {
  if (!faceTags) return warnAnd("pRailPathTags is not assigned.");
  Arr<int> railCurves;
  if (const Err err = getRailPathCurveTag(railIndex, &railCurves)) return err;
  const bool hasPieces = getBaseRailing()->is9XRailing();  // which are numbered under their rail curve
  for (int type : {FaceHistType::side, FaceHistType::startCap, FaceHistType::endCap})
    for (const auto& [id, history] : MatchingFaceTableIter(*getBaseGStep(), {type})) {
      // Side faces hold their rail curve in the second number of the history, caps in the first.
      const int curve = type == FaceHistType::side ? history.second : history.first;
      if (std::ranges::count(railCurves, hasPieces ? getFirstIndexOfPairKey(curve) : curve) > 0) faceTags->append(id);
    }
  return faceTags->empty() ? ErrCode::failed : ErrCode::ok;
}

// -- Balusters

Err BaseRailingSym::getBalusterTagsForPatternType(int balusterNumber, Arr<int>* tags) const {
  if (!tags) return warnAnd("pRailPathTags is not assigned.");
  const BaseRailingAttr* type = getBaseRailingAttr();
  if (!type) return warnAnd("Invalid BaseRailingAttr.");
  Owner<BalusterPattern> pattern = type->getBalusterPatternCopy(this);
  const int count = pattern->getBalusterCount();
  double start = 0, length = 0;
  int numPatterns = 0;
  if (count > 0 &&
      pattern->getDistributionData(m_approxLength, type->useBalusterPerTread(this), &start, &length, &numPatterns)) {
    const double first = pattern->getBalusterPosition(0, 0), endSpace = pattern->getEndSpace();
    // If the pattern opens, its first repetition is numbered one higher, since number 1 there is
    // an extra baluster at the start. If it closes, the extra one comes after the last repetition,
    // as count + 1.
    const bool opens = first > almostZero && endSpace < almostZero,
               closes = first < almostZero && endSpace > almostZero;
    for (int j = 0; j < numPatterns; ++j) {
      const auto append = [&](int number) {
        constexpr int firstPatternLoop = 2;
        if (const int tag = retrieveCurveTag(RailingCurveType::baluster, firstPatternLoop + j, number); tag != noGeomId)
          tags->append(tag);
      };
      // Keys count repetitions from 2. With count 3, two repetitions and a pattern that opens,
      // number 3 looks up {baluster, 2, 1} if start is above almostZero, then {baluster, 2, 4} and
      // {baluster, 3, 3}.
      if (j == 0 && opens && balusterNumber == count && start > almostZero) append(1);
      append(j == 0 && opens ? balusterNumber + 1 : balusterNumber);
      // With count 3 and two repetitions, number 1 has just looked up {baluster, 3, 1} and now
      // adds {baluster, 3, 4}.
      if (j == numPatterns - 1 && closes && balusterNumber == 1) append(count + 1);
    }
  }
  return tags->empty() ? ErrCode::failed : ErrCode::ok;
}

Err BaseRailingSym::getPatternAndIndexForBalusterTag(int tag, int* pattern, int* index) const {
  CurveHist history;
  if (!getBaseGStep() || getBaseGStep()->getCurveHistForIdAndType(tag, RailingCurveType::baluster, history))
    return warnAnd("Baluster tag has invalid CurveHistType.");
  // This is the number from the key, so a baluster of the first repetition gives 2 and not 0.
  assignOutput(pattern, history.first);
  assignOutput(index, history.second);
  return ErrCode::ok;
}

// -- Older documents named path curves by the ids of their elements

void BaseRailingSym::upgradeCurveTableFromElmtIdToIdx() {
  GeomGenerator* generator = getBaseGStep();
  if (!generator || shouldUse51code() || getBaseRailing()->getUseCurveLoopsFromSketch()) return;
  preTouchElement();
  const CurveElemIdTable table(getBaseRailing()->getSketch());
  // Entries whose element is not in the sketch's table count down from just below the largest int,
  // so no two of them get the same number.
  int unknown = std::numeric_limits<int>::max() - 1;
  // Gathered first, because the loop walks the table that replaceCurveHists changes. An entry
  // {path, 5012, 0} whose element has index 3 becomes {path, 3, 0}.
  std::vector<std::pair<CurveHist, CurveHist>> changes;
  for (const auto& [id, history] : MatchingCurveHistTableIter(*generator, {RailingCurveType::path})) {
    const int tag = table.getIndexOfElementId(ElementId(history.first));
    changes.push_back({history, {RailingCurveType::path, tag >= 0 ? tag : unknown--, history.second}});
  }
  generator->replaceCurveHists(changes);
}

namespace {
class upgradeRailingsCurveTableFromElmtIdToIdx : public DocumentUpgrader {
  int singleElementUpgrade(DocumentUpgradeContext&, Element* element) override {
    if (auto* symbol = as<BaseRailingSym>(element)) symbol->upgradeCurveTableFromElmtIdToIdx();
    return UpgradeControl::goOn;
  }
} curveTableUpgrader;
// Must stay below the upgrader it uses, since objects in one source file are initialised in the
// order of their definition.
const RegisterDocumentUpgrade curveTableUpgrade(889, 0,
                                                {{curveTableUpgrader, 1, RestrictedElemIterTest<BaseRailingSym>()}});
}  // namespace
