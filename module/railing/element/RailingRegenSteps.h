#pragma once
#include "Tarvek/Trf.h"
#include "TolvaneDB/RegenStep.h"
#include "railing/element/BaseRailing.h"

// What changes a railing once the steps of a round have run.

class TransformRailingCallback : public AfterExecutionCallback {
 public:
  TransformRailingCallback(ElementId railingId, const Trf& trf) : m_railingId(railingId), m_trf(trf) {}
  Err run(ADocument* document) override;

 private:
  ElementId m_railingId;
  Trf m_trf;
};

class UpdateSketchBeginingCallback : public AfterExecutionCallback {
 public:
  UpdateSketchBeginingCallback(ElementId railingId, const DirectedCurveElem& beginning)
      : m_railingId(railingId), m_beginning(beginning) {}
  Err run(ADocument* document) override;

 private:
  ElementId m_railingId;
  DirectedCurveElem m_beginning;
};

class FlipRailingCallback : public AfterExecutionCallback {
 public:
  explicit FlipRailingCallback(ElementId railingId) : m_railingId(railingId) {}
  Err run(ADocument* document) override;

 private:
  ElementId m_railingId;
};

// The stairs lies on one side of all its paths, so this tells on which side of the railing it lies. A railing runs
// along a path that it has lost.
bool runsAgainstPath(const BaseRailing& railing, const OwnerArr<CurveLoop>& paths, int location);
