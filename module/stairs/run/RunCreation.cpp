// How runs come into being.
#include "Tarvek/Checks.h"
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocumentValidation.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Transaction.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/StairsStraightRunCell.h"

using Justifications = StairsRunLocationPathJustification;

static const char* const notBound = "The input locationPath is not a bound line.";
static const char* const notStraight = "The input locationPath is not a valid location path line for straight run.";

static StairsRun* fail(const char* text) { return dbgWarnAnd<StairsRun*>(nullptr, __FILE__, __LINE__, text); }

// -- The element

StairsRun* StairsRun::create(ADocument* pADoc, ElementId stairsId, bool isDummy, bool isTransient) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  auto* stairs = pADoc->get<StairsElement>(stairsId);
  if (!stairs) return fail("No stairs element.");
  const StairsType* type = stairs->getStairsType();
  if (!type) return nullptr;

  auto owned = makeOwner<StairsRun>(pADoc, stairsId);
  StairsRun* run = owned.get();
  if (isDummy) run->setDummy(true);
  if (isTransient) run->setTransientBeforeAddingToDocument();
  if (!pADoc->addElement_impl(std::move(owned))) return nullptr;
  run->setActualRunWidth(type->getMinRunWidth());
  run->syncStringerWidth();
  if (isDummy || isTransient) return run;
  stairs->getOrCreateGroupHelper()->addMembers(pADoc, {run->getId()});
  run->addToMultistoryStairsMembersIfNeeded(stairs->getMultistoryStairsId());
  return run;
}

StairsRun* StairsRun::create(ADocument* pADoc, ElementId stairsId, bool isPreview) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const ElementId typeId = StairsUtils::getDefaultStairsRunTypeId(pADoc);
  if (!typeId.isValid()) return fail("Fail to get stairs run type");
  if (!pADoc->get<StairsRunType>(typeId)) return fail("Where is the default run type?");
  return create(pADoc, stairsId, isPreview, isPreview);
}

void StairsRun::makeRunPermanent(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  makePermanent(pADoc);
  if (Element* symbol = pADoc->getElement(getTriserSymId()))
    symbol->makePermanent(pADoc);
  else
    dbgWarn(__FILE__, __LINE__, "no triser symbol");
}

// -- Straight runs

StairsRun* StairsRun::createStraightRun(ADocument* pADoc, ElementId stairsId, const Owner<GLine>& locationLine,
                                        Justification justifyType, bool isDummy) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").inEnum<Justifications>(justifyType, "justifyType");
  if (!isDummy && !locationLine) return fail("base line must be specified for non-dummy run!");
  StairsRun* run = create(pADoc, stairsId, isDummy);
  if (!run) return fail("Failed to create Run by default!");
  if (!run->addCell(makeOwner<StairsStraightRunCell>())) return fail("Failed to create straight run cell!");
  StairsCommonRunCell& cell = *run->getCommonRunCellFW();
  cell.setLocationPathJustification(justifyType);
  if (locationLine) {
    OwnerArr<GCurve> path;
    path.append(locationLine->copy());
    if (cell.setBasePathBySettingLocationPath(path) != ErrCode::ok) return fail("The run got no base line.");
  }
  return run;
}

StairsRun* StairsRun::createStraightRun(ADocument* document, ElementId stairsId, const GLine* locationPath,
                                        Justification justification) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .notNull(locationPath, "locationPath")
      .inEnum<Justifications>(justification, "justification")
      .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
      .ofKind(StairsValidation::isAStairs_(document, stairsId), "stairsId", "stairs element")
      .that<InvalidOperationException>(
          StairsEditScope::isInStairsEditMode(document, stairsId),
          "The stairs element represented by stairsId is not in an active StairsEditScope. "
          "New components cannot be added to it.")
      .that(StairsValidation::isBoundLine(locationPath), "locationPath", notBound)
      .that(StairsValidation::isValidLocationPath(document, stairsId, locationPath), "locationPath", notStraight);
  return guarded(FUNCTION_ID, [&] { return createStraightRun_(document, stairsId, locationPath, justification); });
}

StairsRun* StairsRun::createStraightRun_(ADocument* document, ElementId stairsId, const GLine* locationLine,
                                         Justification justification) {
  const auto* stairs = document->get<StairsElement>(stairsId);
  const double treadDepth = stairs ? stairs->getActualTreadDepth() : 0;
  if (std::abs(treadDepth) <= almostZero)
    throw InternalException(FUNCTION_ID, "The specified stairsId is not a stairs or stairs has invalid data.");
  auto path = makeOwner<GLine>(*locationLine);
  StairsRunAndLandingUtils::roundRunLocationLine(path.get(), treadDepth);

  SubTransaction attempt(document);  // an exception rolls it back
  attempt.start();
  StairsRun* run = createStraightRun(document, stairsId, path, justification, false);
  if (!run) throw InternalException(FUNCTION_ID, "Failed to create stairs run due to internal error.");
  const ElementId id = run->getId();
  if (!run->setElevationsAlong(*path))
    throw ArgumentException(FUNCTION_ID, "locationLine", "The location path is too short.");
  if (document->regenerate("StairsRun::createStraightRun_") != ErrCode::ok)
    throw RegenerationFailedException(FUNCTION_ID, "Failed to create straight run due to document regenerate error.");
  attempt.commit();
  return document->get<StairsRun>(id);
}

bool StairsRun::setLocationPathForStraightRun(StairsRun* stairsRun, const GLine* locationPath) {
  checks(FUNCTION_ID)
      .notNull(stairsRun, "stairsRun")
      .notNull(locationPath, "locationPath")
      .that<InvalidOperationException>(
          StairsEditScope::isRunInStairsEditMode(stairsRun),
          "The stairs element represented by stairsRun is not in an active StairsEditScope. "
          "The run cannot be modified.")
      .that(StairsValidation::isBoundLine(locationPath), "locationPath", notBound)
      .that(StairsValidation::isValidLocationPath(stairsRun, locationPath), "locationPath", notStraight)
      .that(stairsRun->isStraightRun(), "stairsRun", "The specified element is not a straight run.");
  OwnerArr<GCurve> path;
  path.append(locationPath->copy());
  return StairsRunAndLandingUtils::roundRunLocationLine(path[0].get(), stairsRun->getActualTreadDepth()) &&
         stairsRun->getCommonRunCellFW()->setBasePathBySettingLocationPath(path) == ErrCode::ok &&
         stairsRun->setElevationsAlong(static_cast<const GLine&>(*path[0]));
}

bool StairsRun::setElevationsAlong(const GLine& path) {
  const int numRisers =
      StairsRunAndLandingUtils::computeRiserNumber(&path, getActualTreadDepth(), m_beginWithRiser, m_endWithRiser);
  if (numRisers < 0) return false;
  const double bottom = path.getEnd(0).z;
  setBottomElevation(bottom);
  setTopElevation(StairsRunAndLandingUtils::computeTopElevation(bottom, numRisers, getActualRiserHeight()));
  return true;
}

// -- Winder runs

StairsRun* StairsRun::CreateWinderRun(ADocument* ADoc, ElementId stairsId, const OwnerArr<GCurve>& basePath,
                                      Justification justifyType, StairsWinderStyle::Enum winderStyle, bool isDummy,
                                      bool isTransient) {
  checks(FUNCTION_ID)
      .notNull(ADoc, "ADoc")
      .inEnum<Justifications>(justifyType, "justifyType")
      .inEnum<StairsWinderStyle>(winderStyle, "winderStyle");
  if (!StairsUtils::getDefaultStairsRunTypeId(ADoc).isValid()) return fail("Fail to get stairs run type");
  StairsRun* run = create(ADoc, stairsId, isDummy, isTransient);
  if (!run) return fail("Failed to create Run by default!");
  return addWinderRunCell(run, basePath, justifyType, winderStyle, isDummy) == ErrCode::ok
             ? run
             : fail("Failed to create winder run cell!");
}

// Winder patterns bring the cell; until then there is none.
Err StairsRun::addWinderRunCell(StairsRun* run, const OwnerArr<GCurve>&, Justification justifyType,
                                StairsWinderStyle::Enum winderStyle, bool) {
  checks(FUNCTION_ID)
      .notNull(run, "run")
      .inEnum<Justifications>(justifyType, "justifyType")
      .inEnum<StairsWinderStyle>(winderStyle, "winderStyle");
  if (run->getStairsRunCell())
    return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__,
                      "The run already has cell, it cannot be changed to winder run!");
  return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "Failed to create winder pattern!");
}
