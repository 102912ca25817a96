#include <gtest/gtest.h>
#include <tbb/global_control.h>

#include "Tarvek/DebugLog.h"

namespace {

// No test sees the debug warnings of the one before it.
class FreshStart : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { debugWarnings().clear(); }
};

}  // namespace

int main(int argc, char** argv) {
  // Tests run side by side, on all cores. With threads in each, the solid kernel takes twice the processor time.
  // It is never given back, or threads would start while the process ends and its leaks are counted.
  [[maybe_unused]] static const tbb::global_control* volatile oneThread =
      new tbb::global_control(tbb::global_control::max_allowed_parallelism, 1);
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
  return RUN_ALL_TESTS();
}
