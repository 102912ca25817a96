// What callers from outside read and set where it applies to the kind of run. A check that fails changes nothing.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"

using Justifications = StairsRunLocationPathJustification;

static void checkIsCommonRun(const FunctionId& operation, const StairsRun& run) {
  checks(operation).that<InvalidOperationException>(
      run.isCommonRun(), "The stairs run is sketched so the data being set is not applicable.");
}

StairsRun::Justification StairsRun::getLocationLineJustification() const {
  checkIsCommonRun(FUNCTION_ID, *this);
  return getLocationLineJustification_();
}

void StairsRun::setLocationLineJustification(Justification pathJustification) {
  catchUp(*this);
  checks(FUNCTION_ID).inEnum<Justifications>(pathJustification, "pathJustification").by(checkIsCommonRun, *this);
  getCommonRunCellFW()->setLocationPathJustification(pathJustification);
}

void StairsRun::setActualRunWidthForAPI(double runWidth) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .by(checkIsCommonRun, *this)
      .positiveLength(runWidth, "runWidth")
      .that<ArgumentOutOfRangeException>(
          checksRunWidth(runWidth), "runWidth",
          "The runWidth is too small or too large to be used as actual run width, probably it doesn't satisfy the "
          "layout generation restriction of the stairs run.");
  if (detail::sameValue(runWidth, getActualRunWidth())) return;
  setActualRunWidth(runWidth);
  // The way round the corners of a winder depends on its width.
  if (isWinderRun()) getCommonRunCellFW()->adjustFreeEnd(true);
}

// -- Below the base

static void checkExtension(const FunctionId& operation, const StairsRun& run, bool applies, const char* doesNotApply,
                           double length, const char* argument) {
  checks(operation)
      .that<InvalidOperationException>(
          run.canExtendBelowBase(),
          "The run cannot extend its below base because its base joins with other stairs components.")
      .that<InvalidOperationException>(applies, doesNotApply)
      .length(length, argument)
      .that<ArgumentOutOfRangeException>(run.isLessThanHeight(length), argument,
                                         AString::format("The %s is not less than run height.", argument))
      .that<ArgumentOutOfRangeException>(
          run.validCutPlaneForExtendBelowBase(length), argument,
          AString::format("The %s is greater than the top elevation of the stairs run.", argument));
}

void StairsRun::setExtendBelowRiserBaseForAPI(double extendBelowRiserBase) {
  catchUp(*this);
  checkExtension(FUNCTION_ID, *this, canSetExtendBelowRiserBase(),
                 "The run cannot extend its below riser base because it doesn't begin with a riser.",
                 extendBelowRiserBase, "extendBelowRiserBase");
  setExtendBelowRiserBase(extendBelowRiserBase);
}

void StairsRun::setExtendBelowTreadBaseForAPI(double extendBelowTreadBase) {
  catchUp(*this);
  checkExtension(FUNCTION_ID, *this, canSetExtendBelowTreadBase(),
                 "The run cannot extend its below tread base because it doesn't begin with a tread.",
                 extendBelowTreadBase, "extendBelowTreadBase");
  setExtendBelowTreadBase(extendBelowTreadBase);
}

// -- Elevations

void StairsRun::checkBaseElevation(const FunctionId& operation, double baseElevation) {
  checks(operation)
      .length(baseElevation, "baseElevation")
      .that<ArgumentOutOfRangeException>(StairsValidation::validRelativeBaseElev(baseElevation), "baseElevation",
                                         "The baseElevation doesn't meet the restriction that bottom of run should not "
                                         "be lower than bottom of stairs.");
}

void StairsRun::setRelativeBottomElevationForAPI(double baseElevation) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .by(checkBaseElevation, baseElevation)
      .that<ArgumentOutOfRangeException>(
          validMinHeightForBaseElev(baseElevation), "baseElevation",
          "The baseElevation doesn't meet the minimal height restriction of the stairs run.")
      .that<ArgumentOutOfRangeException>(
          validCutPlaneForBaseElev(baseElevation), "baseElevation",
          "The baseElevation impacts the top elevation which is less than extension below base.");
  setRelativeBottomElevation(baseElevation);
}

void StairsRun::setRelativeTopElevationForAPI(double topElevation) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .by(checkIsCommonRun, *this)
      .length(topElevation, "topElevation")
      .that<ArgumentOutOfRangeException>(
          validMinHeightForTopElev(topElevation), "topElevation",
          "The topElevation doesn't meet the minimal height restriction of the stairs run.")
      .that<ArgumentOutOfRangeException>(validCutPlaneForTopElev(topElevation), "topElevation",
                                         "The topElevation is less than the extension below base of the stairs run.");
  setRelativeTopElevation(topElevation);
}
