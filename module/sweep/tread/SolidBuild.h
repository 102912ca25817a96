#pragma once
#include "Orbisk/Geometry.h"
#include "sweep/tread/TreadRecord.h"

class StairsRailsWarningsTable;

namespace ErrCode {
inline constexpr Err nothingToBuild = 88;  // the caller passes over that tread
}

// The kinds in the keys of the faces of treads, fillers and cutters.
namespace StairsFaceKind {
inline constexpr int treadTop = 53, treadBottom = 54;
inline constexpr int fillerBottom = 55, fillerTop = 56;  // a level cut counts as a bottom
inline constexpr int cutterTop = 58, underside = 59;
inline constexpr int tab = 114;
inline constexpr int foreignCutterTop = 122, foreignUnderside = 123;  // of the landing of another stairs
}  // namespace StairsFaceKind

// The flags of the warnings table that their builders set.
namespace SolidWarning {
inline constexpr int monolithicFiller = 23, filler = 25, tread = 26, nosing = 27, riser = 28, thinRearRiser = 32;
}

// Who names the faces of new solids, and who hears of the parts that could not be made.
struct SolidBuild {
  GeomGenerator& generator;
  StairsRailsWarningsTable* warnings = nullptr;

  Owner<Geometry> newGeometry() const;
  void warn(int flag) const;
  // A moved copy whose faces have ids of their own for the index. Null when the move fails.
  Owner<Geometry> place(const Geometry& model, const Trf& placement, int index) const;
};

// Leaves the bodies side by side in the target, where they cannot be united; false then.
bool uniteOrCollect(Geometry& target, OwnerArr<Geometry> bodies);

// The solid that was built last, with its records: while these stay as they are, or move as a whole, it is only placed.
// It serves one generator.
template <class Record>
class KeptSolid {
 public:
  void forget() { m_solid = nullptr; }
  // Of the solid that was placed or built last.
  const Arr<Record>& records() const { return m_records; }

  // Fills the empty target. What `build` (records, target) leaves after an error is not kept.
  template <class Build>
  Err placeOrBuild(Arr<Record> records, Geometry& target, const Build& build) {
    if (const std::optional<Trf> placement = m_solid ? findCommonPlacement(m_records, records) : std::nullopt) {
      Owner<Geometry> copy = m_solid->copy();
      if (placement->isIdentity() || copy->transform(*placement) == ErrCode::ok) {
        target.transferContent(*copy);
        return ErrCode::ok;
      }
    }
    const Err err = build(records, target);
    m_solid = err ? nullptr : target.copy();
    m_records = std::move(records);
    return err;
  }

 private:
  Arr<Record> m_records;
  Owner<Geometry> m_solid;
};
