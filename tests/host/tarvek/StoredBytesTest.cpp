#include "Tarvek/StoredBytes.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>
#include <filesystem>
#include <random>

#include "Tarvek/Exceptions.h"
#include "Tarvek/Files.h"

namespace {

StoredObject step(int number) {
  return {"Step", {{"Element", 2, {{"m_id", {std::int64_t(number)}}}}, {"Step", 1, {{"m_depth", {0.1 * number}}}}}};
}

StoredValue sample() {
  StoredValue::List steps;
  for (int i = 0; i < 20; ++i) steps.push_back({step(i)});
  const StoredObject stairs{"Stairs",
                            {{"Element", 2, {{"m_id", {std::int64_t(1) << 60}}}},
                             {"Stairs", 9, {{"m_name", {"Основа"}}, {"m_steps", {steps}}, {"m_none", {}}}}}};
  return {StoredValue::List{{std::int64_t(-5)}, {5.0}, {StoredValue::List{}}, {stairs}, {step(3)}}};
}

// Every name and value in order, as text.
std::string described(const StoredValue& value) {
  struct Visitor {
    std::string operator()(std::monostate) const { return "none"; }
    std::string operator()(std::int64_t number) const { return std::to_string(number); }
    std::string operator()(double number) const { return AString::format("real %.17g", number).utf8(); }
    std::string operator()(const std::string& text) const { return "'" + text + "'"; }
    std::string operator()(const StoredValue::List& list) const {
      std::string out = "[";
      for (const StoredValue& item : list) out += described(item) + " ";
      return out + "]";
    }
    std::string operator()(const StoredObject& object) const {
      std::string out = object.className.text() + "{";
      for (const StoredPart& part : object.parts) {
        out += part.className.text() + std::to_string(part.version) + ": ";
        for (const StoredField& field : part.fields) out += field.name.text() + "=" + described(field.value) + " ";
      }
      return out + "}";
    }
  };
  return std::visit(Visitor{}, value.data);
}

TEST(StoredBytes, GivesTheSameTreeAndWritesNamesOnce) {
  const std::string bytes = toBytes(sample());
  EXPECT_EQ(described(fromBytes(bytes)), described(sample()));
  EXPECT_EQ(bytes.find("m_depth"), bytes.rfind("m_depth"));
  EXPECT_LT(bytes.size(), 600u);
}

TEST(StoredBytes, StrayBytesInTextsStayReadable) {
  EXPECT_EQ(fromBytes(toBytes({"a\xE9z\xC3"})).text(), "a\uFFFDz\uFFFD");
  EXPECT_EQ(fromBytes(toBytes({"\xF8\x90\x80\x80"})).text(), "\uFFFD\uFFFD\uFFFD\uFFFD") << "no such lead byte";
}

TEST(StoredBytes, DamagedBytesAreRefused) {
  const std::string bytes = toBytes(sample());
  for (std::size_t length = 0; length < bytes.size(); ++length)
    EXPECT_THROW(fromBytes(bytes.substr(0, length)), CorruptDataException) << length;
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    std::string damaged = bytes;
    damaged[i] ^= 4;
    EXPECT_THROW(fromBytes(damaged), CorruptDataException) << i;
  }
}

// Foreign bytes with a right checksum.
StoredValue parse(const std::string& content) { return fromBytes(content + checksumOf(content)); }

TEST(StoredBytes, ForeignContentIsRefusedOrReadAsATree) {
  const std::string bytes = toBytes(sample()), content = bytes.substr(0, bytes.size() - 8);
  EXPECT_EQ(described(parse(content)), described(sample()));
  EXPECT_THROW(parse(content + "x"), CorruptDataException);
  const std::string none = toBytes({}), start = none.substr(0, none.size() - 9);  // without the null and the checksum
  for (const char opening : {'\x81', '\x9F', '\x7F', '\x5F', '\xBF', '\xC1'})     // nested without end
    for (const std::string& before : {std::string(), start})
      EXPECT_THROW(parse(before + std::string(1000000, opening)), CorruptDataException);

  std::mt19937 random(7);
  int refused = 0;
  for (int i = 0; i < 5000; ++i) {
    std::string damaged = content;
    for (unsigned k = random() % 3 + 1; k-- > 0;) damaged[random() % damaged.size()] = static_cast<char>(random());
    try {
      parse(damaged);
    } catch (const CorruptDataException&) {
      ++refused;
    }
  }
  EXPECT_GT(refused, 1000);
}

TEST(StoredBytes, ClaimedCountsAllocateNothing) {
  const std::string bytes = toBytes({StoredValue::List{{std::int64_t(1)}}});
  const std::string start = bytes.substr(0, bytes.size() - 10);  // without the array "\x81\x01" and the checksum
  EXPECT_EQ(parse(start + "\x81\x01").list().size(), 1u);
  EXPECT_THROW(parse(start + std::string("\x9B\0\0\1\0\0\0\0\1\1", 10)), CorruptDataException);  // 2^40 + 1 items
  EXPECT_THROW(parse(start + std::string("\x7B\0\0\1\0\0\0\0\1z", 10)), CorruptDataException);   // a text as long
}

class Files : public testing::Test {
 protected:
  Files() { std::filesystem::create_directories(folder); }
  ~Files() override { std::filesystem::remove_all(folder); }
  const std::filesystem::path folder =
      std::filesystem::path(testing::TempDir()) / ("tarvek_files" + std::to_string(getpid()));
  const std::string path = folder / "a.doc";
};

TEST_F(Files, AreReplacedInOneGo) {
  const std::string text("old\0one", 7);
  EXPECT_EQ(writeFile(path, text), 0);
  EXPECT_EQ(readFile(path), text);
  EXPECT_EQ(writeFile(path, ""), 0);
  EXPECT_EQ(readFile(path), "");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
  EXPECT_NE(writeFile(folder / "missing" / "a.doc", text), 0);
  EXPECT_NE(writeFile(folder, text), 0);
  EXPECT_EQ(readFile(folder / "missing"), std::nullopt);
}

TEST_F(Files, BesideTheTargetStayAsTheyAre) {
  const std::string victim = folder / "victim";
  writeFile(victim, "kept");
  std::filesystem::create_symlink(victim, path + ".new");
  // A second writer does its work in the middle of the first one's.
  const auto interrupted = [&](const ByteSink& sink) {
    sink("first ");
    EXPECT_EQ(writeFile(path, "the second writer"), 0);
    sink("writer");
  };
  EXPECT_EQ(writeFile(path, interrupted), 0);
  EXPECT_EQ(readFile(path), "first writer");
  EXPECT_EQ(readFile(path + ".new"), "kept");

  EXPECT_THROW(writeFile(path, [](const ByteSink&) { throw std::bad_alloc(); }), std::bad_alloc);
  EXPECT_EQ(readFile(path), "first writer");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 3);
}

// The superuser may write everything, so it is another one who tries.
TEST_F(Files, ThatTheirUserHasProtectedStayAsTheyAre) {
  writeFile(path, "issued");
  std::filesystem::permissions(path, std::filesystem::perms(0444));
  std::filesystem::permissions(folder, std::filesystem::perms(0777));
  const pid_t other = fork();
  if (other == 0) {
    constexpr uid_t nobody = 65534;
    if (getuid() == 0 && setuid(nobody) != 0) _exit(2);
    _exit(writeFile(path, "changed") == ErrCode::ok);
  }
  int status = 0;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(readFile(path), "issued");
}

TEST_F(Files, AreWrittenThroughLinks) {
  const std::string link = folder / "link", loop = folder / "loop";
  std::filesystem::create_symlink("a.doc", link);
  for (const char* text : {"made", "replaced"}) {
    EXPECT_EQ(writeFile(link, text), 0);
    EXPECT_EQ(readFile(path), text);
  }
  EXPECT_TRUE(std::filesystem::is_symlink(link));
  std::filesystem::create_symlink("loop", loop);
  EXPECT_NE(writeFile(loop, "nowhere"), 0);
}

TEST_F(Files, AFullDiskLeavesTheOldOne) {
  using std::filesystem::perms;
  ASSERT_EQ(writeFile(path, "old"), 0);
  std::filesystem::permissions(path, perms::owner_read | perms::owner_write);
  // The limit of a file's size stands in for the end of the disk.
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit small{5000, limit.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const Err err = writeFile(path, std::string(6000, 'x'));
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, handler);
  EXPECT_NE(err, 0);
  EXPECT_EQ(readFile(path), "old");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);

  ASSERT_EQ(writeFile(path, "new"), 0);
  EXPECT_EQ(std::filesystem::status(path).permissions(), perms::owner_read | perms::owner_write);
}

}  // namespace
