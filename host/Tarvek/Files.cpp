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

// A file of a name that nothing had before, beside the one that it is to replace. It goes unless it does.
class ReplacementFile {
 public:
  explicit ReplacementFile(std::filesystem::path target) : m_target(std::move(target)) {
    struct stat old;  // who may read the file stays as it is
    const bool replaces = ::stat(m_target.c_str(), &old) == 0;
    std::random_device random;
    do {
      m_path = m_target.parent_path() / (".saving-" + std::to_string(random()) + "-" + std::to_string(random()));
      m_file = ::open(m_path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, replaces ? 0600 : 0666);
    } while (m_file < 0 && errno == EEXIST);
    m_exists = m_file >= 0;
    m_isSound = m_exists && (!replaces || ::fchmod(m_file, old.st_mode & 0777) == 0);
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
    if (!m_isSound || ::fsync(m_file) != 0 || ::close(std::exchange(m_file, -1)) != 0) return false;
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
