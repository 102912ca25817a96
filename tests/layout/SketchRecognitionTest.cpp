#include "layout/SketchRecognition.h"

#include <gtest/gtest.h>

#include "Sketches.h"

TEST(SketchRecognition, X) {
  Recognised r = recognise(straightRun());
  EXPECT_EQ(r.err, 0);
  for (int i : r.run.walk.order[0]) printf("%d ", i);
  for (int i : r.run.walk.order[1]) printf("%d ", i);
  printf("%d\n", r.run.walk.leadingIsLeft);
  for (auto& w : debugWarnings()) printf("%s:%d %s\n", w.file.c_str(), w.line, "x");
}
