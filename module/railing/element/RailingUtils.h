#pragma once
#include "Tarvek/Arr.h"
#include "frame/RailingEnumerations.h"
#include "stairs/element/StairsRailings.h"

class CurveLoop;

// Those that the stairs call too stand in StairsRailings.h.
namespace RailingUtils {

inline Arr<RailIndex::Enum> getAllRailIndices() {
  return {RailIndex::Top, RailIndex::LeftPrimary, RailIndex::RightPrimary, RailIndex::LeftSecondary,
          RailIndex::RightSecondary};
}
inline bool isValidRailIndex(int index) { return Enum::findMember<RailIndex>(index); }
// False, after a debug warning, for an invalid index.
bool isTopRail(int index);
bool isHandRail(int index);
bool isLeftRail(int index);
bool isRightRail(int index);

// Whether a railing runs against that path of a stairs: when the path leads downhill, or, by the first path, every
// other one.
bool getRailingPathLocation(const OwnerArr<CurveLoop>& paths, int index, bool useFirstPath);
// The indexes of the paths along which railings stand that do not follow one, such as the pieces of one that was split.
Arr<int> findPathsWithPieces(const StairsElement& stairs, const OwnerArr<CurveLoop>& paths);

}  // namespace RailingUtils
