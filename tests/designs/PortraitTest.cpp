#include "designs/portraits/Portrait.h"

#include <gtest/gtest.h>

#include <sstream>

#include "Velkin/Level.h"
#include "designs/building/Building.h"

namespace {

Portrait portrayWithPlan(const Design& design) {
  const std::unique_ptr<ADocument> document = build(design);
  Portrait portrait(*document, {});
  portrait.addCutPlan(*document, *document->all<Level>()[0], 4);
  return portrait;
}

TEST(Portrait, IsTheSameAfterItWasWritten) {
  Design design = designOf(1, *std::ranges::find(allShapes(), std::string_view("straight"), &Shape::name));
  std::stringstream text;
  portrayWithPlan(design).write(text);
  const Portrait written = Portrait::read(text);
  EXPECT_EQ(written.findDifferences(portrayWithPlan(design)), "");
  design.flights.front().width += 0.01;
  EXPECT_NE(written.findDifferences(portrayWithPlan(design)), "");
}

}  // namespace
