#include "Tarvek/Checks.h"

#include <gtest/gtest.h>

namespace {

struct Shape {
  enum Enum { Round, Square = 4 };
  static constexpr const char* enumName = "Shape";
  static constexpr int firstText = 70;
  static constexpr EnumMember members[] = {{Round, "Round"}, {Square, "Square"}};
};

// What a call throws, as "kind argument: message".
std::string thrown(const std::function<void()>& call) {
  const auto kind = [](const ArgumentException& e) {
    return dynamic_cast<const ArgumentNullException*>(&e)         ? "null "
           : dynamic_cast<const ArgumentOutOfRangeException*>(&e) ? "range "
                                                                  : "argument ";
  };
  try {
    call();
  } catch (const ArgumentException& e) {
    return kind(e) + e.getArgument().utf8() + ": " + e.getMessage().utf8();
  } catch (const InvalidOperationException& e) {
    return "state: " + e.getMessage().utf8();
  } catch (const InternalException& e) {
    return "internal: " + e.getMessage().utf8();
  }
  return "nothing";
}

void notMine() { throw ArgumentException(FUNCTION_ID, "value", "deeper"); }

class Tower {
 public:
  static int build(const int* site, const int* plan, Shape::Enum shape, double height, double* cost) {
    checks(FUNCTION_ID)
        .notNull(site, "site")
        .notNull(plan, "plan")
        .inEnum<Shape>(shape, "shape")
        .that<InvalidOperationException>(*site > 0, "The site is closed.")
        .positiveLength(height, "height")
        .reset(cost);
    return guarded(FUNCTION_ID, [&] { return build_(site, plan, shape, height, cost); });
  }

 private:
  static int build_(const int* site, const int*, Shape::Enum, double height, double*) {
    const auto raise = [&] { throw ArgumentException(FUNCTION_ID, "height", "mine"); };
    if (height == 13) raise();
    if (height == 14) notMine();
    if (height == 15) throw RegenerationFailedException(FUNCTION_ID, "mine too");
    if (height == 16) throw InternalException(FUNCTION_ID, "as it is");
    if (height == 17) throw std::bad_alloc();
    return *site;
  }
};

TEST(Checks, FirstFailureInOrderIsReported) {
  const int site = 3, closed = 0;
  const auto wrong = static_cast<Shape::Enum>(3);
  double cost = 5;
  EXPECT_EQ(thrown([&] { Tower::build(nullptr, nullptr, wrong, 0, &cost); }), "null site: The argument site is null.");
  EXPECT_EQ(thrown([&] { Tower::build(&site, nullptr, wrong, 0, &cost); }), "null plan: The argument plan is null.");
  EXPECT_EQ(thrown([&] { Tower::build(&closed, &site, wrong, 0, &cost); }), "range shape: Please refer to Shape.");
  EXPECT_EQ(thrown([&] { Tower::build(&closed, &site, Shape::Square, 0, &cost); }), "state: The site is closed.");
  EXPECT_EQ(thrown([&] { Tower::build(&site, &site, Shape::Square, 0, &cost); }),
            "range height: The given value for height must be greater than 0 and no more than 30000 feet.");
  EXPECT_EQ(cost, 5);
  EXPECT_EQ(Tower::build(&site, &site, Shape::Square, 1, &cost), 3);
  EXPECT_EQ(cost, 0);
  EXPECT_EQ(Tower::build(&site, &site, Shape::Square, 1, nullptr), 3);
}

TEST(Checks, GuardPassesOnlyWhatTheImplementationRaised) {
  const auto build = [](double height) {
    const int site = 3;
    Tower::build(&site, &site, Shape::Round, height, nullptr);
  };
  EXPECT_EQ(thrown([&] { build(13); }), "argument height: mine");
  EXPECT_EQ(thrown([&] { build(15); }), "state: mine too");
  EXPECT_EQ(thrown([&] { build(16); }), "internal: as it is");
  EXPECT_THROW(build(17), std::bad_alloc);
  try {
    build(14);
    FAIL();
  } catch (const InternalException& e) {
    EXPECT_NE(std::string(e.getFunctionId().getSignature()).find("notMine"), std::string::npos);
    EXPECT_EQ(e.getMessage(), "deeper");
  }
}

TEST(Checks, RecognisesAnImplementationByNameAndParameters) {
  const FunctionId implementation("f.cpp", 1, "static bool StairsValidation::f_(ADocument const*, ElementId)");
  EXPECT_TRUE(implementation.isImplementationOf("static bool StairsValidation::f(const ADocument*, ElementId)"));
  EXPECT_TRUE(implementation.isImplementationOf("bool StairsValidation::f(const ADocument *,const ElementId &) const"));
  EXPECT_FALSE(implementation.isImplementationOf("static bool StairsValidation::f(ElementId)"));
  EXPECT_FALSE(implementation.isImplementationOf("static bool StairsValidation::g(const ADocument*, ElementId)"));
  EXPECT_FALSE(implementation.isImplementationOf("static bool Other::f(const ADocument*, ElementId)"));
}

TEST(Checks, PlainTestsAtTheirLimits) {
  const double nan = std::nan(""), infinity = HUGE_VAL;
  const struct {
    bool (*test)(double);
    std::vector<double> pass, fail;
  } cases[] = {
      {DoubleValidation::isNonnegativeLength_, {-1e-9, 0, 30000}, {-2e-9, 30000.001, nan, infinity}},
      {DoubleValidation::isPositiveLength_, {1e-12, 30000}, {0, -1, 30000.001, nan, infinity}},
      {DoubleValidation::isLength_, {-30000, 30000}, {-30000.001, 30000.001, nan, infinity}},
      {DoubleValidation::isPositive_, {1e300}, {0, nan, infinity}},
  };
  for (const auto& c : cases) {
    for (double value : c.pass) EXPECT_TRUE(c.test(value)) << value;
    for (double value : c.fail) EXPECT_FALSE(c.test(value)) << value;
  }
  EXPECT_FALSE(AStringValidation::isValidName_("a|b"));
  EXPECT_TRUE(AStringValidation::isValidName_("Stringer - Default (2)"));
  EXPECT_FALSE(AStringValidation::isNonEmptyTrimmed_("   "));
}

TEST(Checks, EnumerationsKnowTheirNamesAndTexts) {
  EXPECT_STREQ(Enum::getNameAsConstChar<Shape>(Shape::Square), "Square");
  EXPECT_EQ(Enum::getNameAsConstChar<Shape>(static_cast<Shape::Enum>(1)), nullptr);
  EXPECT_EQ(Enum::getText<Shape>(Shape::Square), "String_Generated_Enum_Shape_Square");
  EXPECT_EQ(Enum::textNumber<Shape>(Shape::members[1]), 71);
}

}  // namespace
