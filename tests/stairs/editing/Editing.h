/*
 * Lets tests drag the handles of an element and look at the outcome. A handle is a pick made of
 * the element's id and a tag; drag moves it by a plain shift and commits, after which wasReported
 * tells which failures came up.
 */
#pragma once
#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/MoveHelper.h"
#include "Velkin/Controls.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Dimension.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/editing/Handles.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/run/StairsCommonRunCell.h"

inline Trf shiftBy(const XYZ& vector) {
  Trf trf;
  trf.setToTranslation(vector);
  return trf;
}

inline Pick handleOf(const Element& element, int tag) {
  Pick pick(element.getId());
  pick.pushTag(tag);
  return pick;
}
inline Pick handleOf(const Element& element, const Face* face) { return handleOf(element, face->getTag()); }
// A curve is picked by its own id, used as the tag, where a face gives its tag.
inline Pick handleOf(const Element& element, const GCurve* curve) {
  return handleOf(element, static_cast<int>(curve->getId()));
}

// In a transaction of its own.
inline Err drag(ADocument& document, const Pick& handle, const XYZ& vector) {
  // Failures of earlier drags are dropped, so those found afterwards come from this one.
  document.reportedFailures().clear();
  Transaction transaction(&document, "drag");
  const Err err = transformPick(document, handle, shiftBy(vector));
  // The commit happens even when the move returns an error, which the caller has to check.
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  return err;
}

inline bool wasReported(const ADocument& document, const FailureDefinitionId& id) {
  return std::ranges::any_of(document.reportedFailures(),
                             [&](const auto& failure) { return failure->getFailureDefinitionId() == id; });
}

inline OwnerArr<Dimension> selfDimsOf(const Element& element, ElementId viewId = invalidElementId) {
  OwnerArr<Dimension> dimensions;
  element.createSelfDims(element.getDocument(), Pick(element.getId()), viewId, 1, nullptr, &dimensions, nullptr);
  return dimensions;
}

// Names its first argument several times, so pass an expression without side effects.
#define EXPECT_AT(a, b) EXPECT_LT(vecDist((a), (b)), 1e-6) << (a).x << " " << (a).y << " " << (a).z
