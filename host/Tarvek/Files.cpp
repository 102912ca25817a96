#include "Tarvek/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

namespace {

// Where the links lead; that file need not exist. Nothing when they go round.
std::optional<std::filesystem::path> targetOfLinks(std::filesystem::path path) {
  constexpr int mostLinks = 40;
  for (int i = 0; i < mostLinks; ++i) {
    std::error_code isNoLink;
    const std::filesystem::path next = std::filesystem::read_symlink(path, isNoLink);
    if (isNoLink) return path;
    path = path.parent_path() / next;
  }
  return std::nullopt;
}

// A file beside the one that it is to replace. It has no name while it is written, where the file system can do so, and
// goes unless it takes that place.
class ReplacementFile {
 public:
  explicit ReplacementFile(std::filesystem::path target) : m_target(std::move(target)) {
    struct stat old;  // who may read the file stays as it is
    const bool replaces = ::stat(m_target.c_str(), &old) == 0;
    // A new file could replace one that its user has protected.
    if (replaces && ::faccessat(AT_FDCWD, m_target.c_str(), W_OK, AT_EACCESS) != 0) return;
    const mode_t mode = replaces ? 0600 : 0666;
    m_file = ::open((m_target.parent_path() / ".").c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode);
    if (m_file < 0)
      m_exists =
          giveName([&] { return m_file = ::open(m_path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode); });
    m_isSound = m_file >= 0 && (!replaces || ::fchmod(m_file, old.st_mode & 0777) == 0);
  }
  ReplacementFile(const ReplacementFile&) = delete;
  ~ReplacementFile() {
    if (m_file >= 0) ::close(m_file);
    if (m_exists) ::unlink(m_path.c_str());
  }

  bool isSound() const { return m_isSound; }

  void write(std::string_view bytes) {
    while (m_isSound && !bytes.empty()) {
      const ssize_t written = ::write(m_file, bytes.data(), bytes.size());
      if (written > 0)
        bytes.remove_prefix(static_cast<std::size_t>(written));
      else
        m_isSound = written < 0 && errno == EINTR;
    }
  }

  bool replaceTarget() {
    if (!m_isSound || ::fsync(m_file) != 0) return false;
    if (!m_exists) {
      const std::string unnamed = "/proc/self/fd/" + std::to_string(m_file);
      m_exists =
          giveName([&] { return ::linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, m_path.c_str(), AT_SYMLINK_FOLLOW); });
    }
    if (!m_exists || ::close(std::exchange(m_file, -1)) != 0) return false;
    if (::rename(m_path.c_str(), m_target.c_str()) != 0) return false;
    m_exists = false;
    // The new name is safe once the folder is flushed, too.
    const int folder = ::open((m_target.parent_path() / ".").c_str(), O_RDONLY | O_CLOEXEC);
    if (folder >= 0) {
      ::fsync(folder);
      ::close(folder);
    }
    return true;
  }

 private:
  // Until the name is one that nothing had before; the attempt answers a negative number when it fails.
  template <class Attempt>
  bool giveName(const Attempt& attempt) {
    std::random_device random;
    do {
      m_path = m_target.parent_path() / (".saving-" + std::to_string(random()) + "-" + std::to_string(random()));
      if (attempt() >= 0) return true;
    } while (errno == EEXIST);
    return false;
  }

  std::filesystem::path m_target, m_path;
  int m_file = -1;
  bool m_exists = false, m_isSound = false;
};

}  // namespace

Err writeFile(const std::string& path, const std::function<void(const ByteSink&)>& produce) {
  const std::optional<std::filesystem::path> target = targetOfLinks(path);
  if (!target) return ErrCode::failed;
  ReplacementFile file(*target);
  if (file.isSound()) produce([&](std::string_view bytes) { file.write(bytes); });
  return file.replaceTarget() ? ErrCode::ok : ErrCode::failed;
}

Err writeFile(const std::string& path, std::string_view bytes) {
  return writeFile(path, [&](const ByteSink& sink) { sink(bytes); });
}

std::optional<std::string> readFile(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) return std::nullopt;
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  const std::streamoff size = file.tellg();
  if (size < 0) return std::nullopt;
  std::string bytes(static_cast<std::size_t>(size), '\0');
  if (!file.seekg(0).read(bytes.data(), size)) return std::nullopt;
  return bytes;
}
