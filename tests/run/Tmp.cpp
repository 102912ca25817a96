#include "run/RunFixture.h"
TEST_F(RunTest, Tmp) {
  Transaction t(&document, "x");
  const GLine path(XYZ(), XYZ(7, 0, 0));
  debugWarnings().clear();
  StairsRun::createStraightRun(&document, stairs->getId(), &path, Justification::Center);
  std::printf("%s\n", document.regeneration().trace().toText().c_str());
  for (auto& w : debugWarnings()) std::printf("W %s:%d %s\n", w.file.c_str(), w.line, w.message.c_str());
  printf("S=%ld\n", (long)stairs->getId().asInteger64());
}
