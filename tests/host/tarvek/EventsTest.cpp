#include "Tarvek/Events.h"

#include <gtest/gtest.h>

#include "Tarvek/BoundedLog.h"
#include "Tarvek/VerifyFieldProperties.h"

namespace {

using LayoutObserver = SelfRegisteringEventObserver<VerifyFieldProperties>;

std::string reportedLayouts() {
  VerifyFieldProperties event;
  event.raise();
  std::string files;
  for (const auto& record : event.getRecords())
    if (!record.runTimeClass) files += record.declarationFile;
  return files;
}

TEST(Events, ReachObserversInOrderWhileTheyLive) {
  const auto reporting = [](const char* file) {
    return [file](VerifyFieldProperties& event) { event.verify({.declarationFile = file}); };
  };
  std::optional<LayoutObserver> a(std::in_place, "a", reporting("a")), remover, c;
  const LayoutObserver b("b", reporting("b"));
  EXPECT_EQ(reportedLayouts(), "ab");
  a.reset();
  EXPECT_EQ(reportedLayouts(), "b");
  remover.emplace("remover", [&](VerifyFieldProperties&) { c.reset(); });
  c.emplace("c", reporting("c"));
  EXPECT_EQ(reportedLayouts(), "b") << "one that goes during the event is not called";
}

TEST(Logs, KeepTheirNewestEntries) {
  for (int i = 0; i <= 5000; ++i) {
    dbgWarn(__FILE__, i, "noise");
    FYI::fyiComment(AString::format("line %d", i));
  }
  EXPECT_LE(std::max(debugWarnings().size(), FYI::journal().size()), mostLogEntries);
  EXPECT_EQ(debugWarnings().back().line, 5000);
  EXPECT_EQ(FYI::journal().back(), "line 5000");
  debugWarnings().clear();
}

}  // namespace
