/*
 * Works out in a tread and riser section how a riser leans and builds its outline.
 * computeRiserSlant starts from the plain lean, run over height, and corrects it where the nosing
 * profile leaves the riser less room. It finds that room by shooting segments at the profile, as
 * findLowestOnVertical does. An empty result means that the riser cannot be placed.
 */
#include "stairs/component/RiserProfile.h"

#include "stairs/component/RiserMeetings.h"

using StairsRailingGRepConstructionUtils::findRiserIntersectionsWithLoop;

double findLowestOnVertical(const CurveLoop& profile, double x, double depth) {
  XYZ lowest;
  findRiserIntersectionsWithLoop(profile, {x, -depth, 0}, {x, 0, 0}, {}, {}, lowest, false);
  return lowest.y;
}

double minXOf(const CurveLoop* profile) {
  const auto box = profile ? profile->computeBBox() : std::nullopt;
  return box ? box->getMin().x : 0;
}
double minYOf(const CurveLoop* profile) {
  const auto box = profile ? profile->computeBBox() : std::nullopt;
  return box ? box->getMin().y : 0;
}

std::optional<RiserSlant> computeRiserSlant(const RiserSlantSource& source) {
  const double thickness = source.treadThickness, height = source.riserHeight, run = source.run;
  if (height <= almostZero) return {};
  // The plain line falls from (0, 0) to (run, -height). With run 0.1, height 0.5 and thickness
  // 0.1, tan is 0.2 and the front at the tread's underside is at 0.02.
  RiserSlant slant{run / height, run / height * thickness, -thickness};
  const double lowest = minYOf(source.nosingProfile);
  if (source.nosingProfile && lowest < -thickness - almostZero) {
    // From the lowest point of the profile that is nearest to the walker.
    XYZ point;
    findRiserIntersectionsWithLoop(*source.nosingProfile, {0, lowest, 0}, {-1, lowest, 0}, {}, {run, 0, 0}, point,
                                   true);
    if (!doublesAlmostEqual(point.y, -height) && point.y < -thickness - almostZero) {
      if (point.x > run + almostZero || point.y < almostZero - height) return {};
      // Snapping to run makes the tangent exactly 0 for a nosing that reaches as far back as the
      // riser's foot.
      const double x = point.x > run - almostZero ? run : point.x;
      slant = {(run - x) / (point.y + height), x, point.y};
    }
  } else if (source.nosingProfile) {
    if (run < -almostZero) return {};
    const double y = findLowestOnVertical(*source.nosingProfile, 0, thickness < almostZero ? 1 : thickness);
    if (y < -almostZero && height + y > almostZero) {
      // The line now starts where the profile ends at X 0. With the numbers above and y at -0.1,
      // tan is 0.1 / 0.4 = 0.25 and offset 0.
      slant.tan = run / (height + y);
      slant.offset = (thickness + y) * slant.tan;
    }
  }
  if (slant.tan < almostZero) slant.tan = 0;
  return slant;
}

Owner<CurveLoop> createRiserProfile(double x1, double x2, double width, double y1, double y2) {
  const XYZ corners[] = {{x1, y1, 0}, {x1 + width, y1, 0}, {x2 + width, y2, 0}, {x2, y2, 0}};
  auto profile = makeOwner<CurveLoop>();
  for (CurveId i = 0; i < 4; ++i) {
    auto line = makeOwner<GLine>(corners[i], corners[(i + 1) % 4]);
    line->setId(i);
    profile->append(std::move(line));
  }
  profile->setIsOpen(false);
  return profile;
}
