#pragma once
#include "Tarvek/AObject.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"

class ADocument;

// A way out of a failure that the user may choose.
class FailureResolution : public AObject {
  RUNTIME_CLASS(FailureResolution, AObject)
 public:
  // Runs inside the transaction.
  virtual Err execute(ADocument*) { return ErrCode::notApplicable; }
  // False: no longer offered.
  virtual bool isCallbackStillNecessary(const ADocument*) const { return true; }
};

// Deletes those elements that still exist, with their children.
class DeleteElements : public FailureResolution {
  RUNTIME_CLASS(DeleteElements, FailureResolution)
 public:
  explicit DeleteElements(ElementId id, int callbackType = 2) : DeleteElements(ElementIdSet{id}, callbackType) {}
  explicit DeleteElements(ElementIdSet ids, int callbackType = 2)
      : m_ids(std::move(ids)), m_callbackType(callbackType) {}

  const ElementIdSet& getIds() const { return m_ids; }
  int getCallbackType() const { return m_callbackType; }
  Err execute(ADocument* document) override;

 private:
  ElementIdSet m_ids;
  int m_callbackType;
};

// Leaves the open sketch.
class QuitSketchMode : public FailureResolution {
  RUNTIME_CLASS(QuitSketchMode, FailureResolution)
 public:
  Err execute(ADocument*) override {
    m_hasRun = true;
    return ErrCode::ok;
  }
  bool hasRun() const { return m_hasRun; }

 private:
  bool m_hasRun = false;
};
