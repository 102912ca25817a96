#include <random>

#include "Tarvek/Exceptions.h"
#include "Tarvek/StoredBytes.h"
#include "stairs/landing/LandingFixture.h"

// Damage that no checksum shows, as a foreign writer may leave it: the document is refused, or it can be regenerated
// and saved again.
namespace {

class DamagedStairs : public LandingTest {
 protected:
  DamagedStairs() {
    uShapedLanding();
    sketchedLanding(6);
    scope->commit();
    m_tree = fromBytes(document.toBytes());
  }

  std::size_t pick(std::size_t count) { return m_random() % count; }
  StoredValue damaged(const StoredValue& value);
  std::string damagedBytes();

  std::mt19937 m_random{5};

 private:
  StoredValue& pickValue();
  StoredValue m_tree;
};

std::vector<StoredValue*> partsOf(StoredValue& value) {
  std::vector<StoredValue*> parts;
  if (auto* list = std::get_if<StoredValue::List>(&value.data))
    for (StoredValue& item : *list) parts.push_back(&item);
  if (auto* object = std::get_if<StoredObject>(&value.data))
    for (StoredPart& part : object->parts)
      for (StoredField& field : part.fields) parts.push_back(&field.value);
  return parts;
}

// Mostly a number, of any element as likely as of any other.
StoredValue& DamagedStairs::pickValue() {
  constexpr std::size_t content = 1, elements = 4, object = 1;
  const auto rows = partsOf(*partsOf(*partsOf(m_tree)[content])[elements]);
  StoredValue* value = partsOf(*rows[pick(rows.size())])[object];
  for (auto parts = partsOf(*value); !parts.empty() && pick(60); parts = partsOf(*value))
    value = parts[pick(parts.size())];
  return *value;
}

StoredValue DamagedStairs::damaged(const StoredValue& value) {
  constexpr std::int64_t wholes[] = {-1, 0, 1, 2, 3, 5, 9, 13, 30, 1000, INT32_MAX};
  constexpr double reals[] = {NAN, INFINITY, 0, -1, 1e-12, 0.1, 3, 1e5, 1e300, -1e300};
  if (std::holds_alternative<std::int64_t>(value.data)) return {wholes[pick(std::size(wholes))]};
  if (std::holds_alternative<double>(value.data)) return {reals[pick(std::size(reals))]};
  const auto* list = std::get_if<StoredValue::List>(&value.data);
  if (!list || list->empty()) return {};
  StoredValue::List changed = *list;
  const std::size_t at = pick(changed.size());
  if (pick(2))
    changed.erase(changed.begin() + static_cast<std::ptrdiff_t>(at));
  else
    changed.push_back(changed[at]);
  return {std::move(changed)};
}

std::string DamagedStairs::damagedBytes() {
  std::vector<std::pair<StoredValue*, StoredValue>> whole;
  for (std::size_t count = 1 + pick(4); count > 0; --count) {
    StoredValue& value = pickValue();
    whole.emplace_back(&value, std::move(value));
    value = damaged(whole.back().second);
  }
  std::string bytes = toBytes(m_tree);
  for (auto at = whole.rbegin(); at != whole.rend(); ++at) *at->first = std::move(at->second);
  return bytes;
}

// False when the document is refused.
bool canBeOpened(const std::string& bytes) {
  std::unique_ptr<ADocument> opened;
  try {
    opened = ADocument::fromBytes(bytes);
  } catch (const CorruptDataException&) {
    return false;
  }
  Transaction transaction(opened.get(), "regenerate all");
  for (const auto& [id, element] : opened->elements()) opened->addDetermStepsToRegen(element.get());
  opened->regenerate();
  transaction.rollBack();
  opened->toBytes();
  return true;
}

TEST_F(DamagedStairs, AreRefusedOrCanBeOpened) {
  int numOpened = 0;
  for (int i = 0; i < 100; ++i) numOpened += canBeOpened(damagedBytes());
  EXPECT_GT(numOpened, 40);
}

}  // namespace
