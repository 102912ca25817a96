/*
 * Gathers the profile, offset and curves of a railing's top rail, and names what they depend on.
 * The parents come in two groups, so that the geometry step can be woken by the rail itself and
 * yet, where it follows the sweep path, only wait for what the rail's path is made from.
 */
#include "railing/symbol/TopRailShape.h"

#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/rail/TopRail.h"
#include "railing/type/ContinuousRailType.h"

static const TopRail* findTopRailOf(const BaseRailing& railing) {
  return railing.getOther<TopRail>(railing.getTopRail());
}

std::optional<TopRailShape> TopRailShape::of(const BaseRailing& railing) {
  const TopRail* rail = findTopRailOf(railing);
  if (!rail) return {};
  TopRailShape shape;
  shape.profile = rail->getProfileLoop();
  // Without a type the offset keeps its initial value.
  if (rail->getType())
    computeContinuousRailOffset(railing, *railing.getBaseRailingSym(), *rail->getType(), true, &shape.offset);
  // For other railings the top line stays empty, which updateTopSweetPathAccordingToTopRail
  // answers with noLoops.
  if (railing.is9XRailing()) shape.topLine = rail->getRailTopLine();
  // What a faulty path still gives is used.
  collectRailPathCurveDataInOrder(*rail, shape.curvesInOrder);
  collectRailPathCurveDataByTag(*rail, shape.curvesByTag);
  return shape;
}

void TopRailShape::appendParents(const BaseRailing& railing, Arr<Atom>& parents) {
  const TopRail* rail = findTopRailOf(railing);
  if (!rail) return;
  for (int kind : {AtomKind::editedByUser, RailAtom::sweepProfile, RailAtom::pathRewritten})
    parents.append(Atom(kind, rail->getId()));
  if (rail->getType()) parents.append(Atom(AtomKind::parameter, rail->getTypeId(), RailTypeParameter::profile));
}

void TopRailShape::appendPathParents(const BaseRailing& railing, Arr<Atom>& parents) {
  const TopRail* rail = findTopRailOf(railing);
  // A rail without a provider adds no parents, but a railing without a top rail does so silently.
  if (rail && !rail->getPathProvider()) warn("Where is the path provider of the rail?");
  if (rail && rail->getPathProvider()) rail->getPathProvider()->getRailGeometryParentsForPath(parents);
}
