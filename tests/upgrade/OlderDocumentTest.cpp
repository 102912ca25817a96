// The text form of older documents itself.
#include "fixtures/OlderDocument.h"

#include "fixtures/House.h"

namespace {

TEST(OlderDocumentText, AWrittenDocumentIsReadAsItWas) {
  const ADocument empty;
  const auto whole = ADocument::fromBytes(startOfOlderDocument("u-stairs-with-railings"));
  const auto read = OlderDocument(empty).with(OlderDocument::differences(empty, *whole)).load();
  EXPECT_TRUE(storedForm(*read) == storedForm(*whole)) << OlderDocument::differences(*whole, *read);
}

TEST(OlderDocumentText, WhatMatchesNothingIsAnError) {
  const ADocument empty;
  for (const char* text :
       {"before Nothing", "StairsRun {}", "new Level a { m_nothing = 1 }", "new Level a { drop param 3 }",
        "new Level a { version StairsRun 1 }", "new Level a { m_ownerElemId = @b }", "new Level a {"})
    EXPECT_THROW(OlderDocument(empty).with(text), std::runtime_error) << text;
}

}  // namespace
