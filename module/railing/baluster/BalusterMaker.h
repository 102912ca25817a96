#pragma once
#include "Orbisk/Geometry.h"
#include "railing/baluster/BalusterLayout.h"
#include "railing/baluster/BalusterVariants.h"
#include "railing/host/RailingHostHelper.h"

class FamilySymbol;

// Turns the places of a layout into instances of the symbol, for one generation. The generators differ in how they find
// the two ends of a baluster.
class BalusterMaker {
 public:
  static constexpr Err noHeight = 9, noFamily = 59;

  explicit BalusterMaker(BaseRailingSym& symbol);
  virtual ~BalusterMaker() = default;
  // Posts and patterns along the flat curves of the segments; see BalusterLayout.
  template <class Segment>
  void layOut(const OwnerArr<Segment>& segments, bool closed) {
    std::vector<const GCurve*> curves;
    for (const Owner<Segment>& segment : segments) curves.push_back(segment->getFlatCurve());
    BalusterLayout layout(m_symbol, std::move(curves), closed,
                          [this](const BalusterPlace& place) { return createOneBalusterInstance(place); });
    layout.createStartEndCornerBalusters();
    layout.createBalusterPatterns();
  }
  // Nothing is left behind when it fails.
  Err createOneBalusterInstance(const BalusterPlace& place);

 protected:
  struct Family {
    const FamilySymbol& symbol;
    bool isPost;           // its ends stay square
    double lateralOffset;  // to the right of the railing's path
  };
  struct Standing {
    XYZ foot, along;
    BalusterShape shape;
  };
  virtual Err findStanding(const BalusterPlace& place, const Family& family, Standing& standing) = 0;

  // Treads are found without the solids of the host, which are only copied when something else is asked for.
  std::optional<SurfaceHeight> askHost(const std::function<std::optional<SurfaceHeight>(const Geometry*)>& question);

  BaseRailingSym& m_symbol;
  const BaseRailingAttr& m_type;
  const Owner<RailingHostHelper> m_host;

 private:
  std::optional<Owner<Geometry>> m_hostGeometry;
};
