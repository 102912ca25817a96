#pragma once
#include <vector>

#include "Tarvek/Err.h"
#include "Tarvek/Trf.h"
#include "frame/PartSettings.h"
#include "frame/RailingEnumerations.h"
#include "railing/rail/ContinuousRailJoinInfo.h"

class BaseRailing;

// What the user gave to the joins and supports on the rails of a railing, by where they stand. The rails know them by
// curve ids and by positions in the layout, which do not outlast a split of the path.
class RailEditsInPlace {
 public:
  explicit RailEditsInPlace(const BaseRailing& railing);

  // The rails of these railings get those that lie on them, and no others. Regenerates, if there are any.
  Err giveTo(ADocument& document, const ElementIdSet& railingIds) const;

 private:
  struct Join {
    RailIndex::Enum rail;
    XYZ corner;
    ContinuousRailJoinInfo info;
  };
  struct Support {
    RailIndex::Enum rail;
    XYZ laidOutAt;
    std::optional<Trf> place;  // of one that does not follow the layout
    bool isDeleted = false;
    PartSettings own;
  };
  void readJoins(const ContinuousRail& rail);
  void readSupports(const ContinuousRail& rail);
  void giveJoinsTo(ContinuousRail& rail) const;
  void giveSupportsTo(ContinuousRail& rail) const;

  std::vector<Join> m_joins;
  std::vector<Support> m_supports;
};
