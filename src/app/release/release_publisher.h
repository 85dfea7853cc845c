// Publishes content for players: a folder of plain files that any static web server can serve, and what the application
// package brings along when it is installed. Published again over the same folder, only what has changed gets a new
// build number, and so only that is downloaded by those who have the older release.
//
//   SITE/config.txt                 which target each version of the application gets
//   SITE/kernel.json                the kernel configuration of all targets
//   SITE/TARGET/res/A/B_12.ab       every file under its path and the build number of its latest change
//   SITE/TARGET/res/.../DriverVersion.txt      the boot files
//   SITE/TARGET/pkg/up_c_3_10000.zip           an update in one piece
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace app {

struct ReleaseOptions {
  std::string baseUrl;               // where players reach the site
  std::vector<std::string> backups;  // servers with the same files, as they stand in addresses: "b.com:8080"
  std::string target = "public";
  std::string version = "1.0.0";  // of the application that the content is for: three parts or four, below 100
  std::optional<std::string> kernelConfig;  // without one, the published one stays
  // Who gets the target from now on, as a line of config.txt tells: a version of the application, a range such as
  // "1.3.0-1.9.9", or "default", all others. A new site leads everybody to its first target; else nothing changes.
  std::string audience;
  // Besides the single files, what has changed since the last release also goes out as one archive.
  bool updatePackage = false;
};

struct ReleaseSummary {
  int build = 0;      // number of this release; that of the last one when nothing has changed
  int changed = 0;    // files that are new or differ
  std::string package;  // name of the archive, when there is one
  bool isOffered = false;  // config.txt leads somebody to the target
  std::vector<std::string> mistakes;  // lines of config.txt that lead to nothing
};

class ReleaseError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// `content` holds the files by their resource paths, and may have a levels.txt. Throws ReleaseError, and PackError for a
// mistake in there. Players may download meanwhile: the lists that name new files are replaced last.
ReleaseSummary PublishRelease(const std::filesystem::path& content, const std::filesystem::path& site,
                              const ReleaseOptions& options);

// Of the application that the site's present release is for; the option's own when there is no release.
std::string PublishedVersion(const std::filesystem::path& site, const ReleaseOptions& options);

// What the target's latest release that had that path has there: players may have it still.
std::optional<std::string> PublishedFile(const std::string& path, const std::filesystem::path& site,
                                         const ReleaseOptions& options);

// Whether the boot opens that bundle, alone: other content may not be there yet.
bool IsBootContent(std::string_view path);

// Makes the application package out of the published release: the addresses, the boot files, the loading screen, and of
// all others those that `brings` accepts. An installed application downloads the rest.
void MakeApplicationPackage(const std::filesystem::path& site, const std::filesystem::path& package,
                            const ReleaseOptions& options,
                            const std::function<bool(std::string_view path)>& brings = {});

// Of the application; empty for a folder that is none.
std::string PackagedVersion(const std::filesystem::path& package);

// The same application, whose site has moved: nothing else in it changes.
void MoveApplicationPackage(const std::filesystem::path& package, const ReleaseOptions& options);

}  // namespace app
