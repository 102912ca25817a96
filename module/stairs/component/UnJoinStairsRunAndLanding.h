#pragma once
#include "TolvaneDB/FailureResolution.h"
#include "stairs/component/StairsLogicJoin.h"

// The way out of a join that two components no longer bear out.
class UnJoinStairsRunAndLanding : public FailureResolution {
  RUNTIME_CLASS(UnJoinStairsRunAndLanding, FailureResolution)
 public:
  explicit UnJoinStairsRunAndLanding(const StairsLogicJoin& join) : m_join(join) {}
  Err execute(ADocument* document) override;

 private:
  StairsLogicJoin m_join;
};
