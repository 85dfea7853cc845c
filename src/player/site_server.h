// Serves a folder over HTTP on this machine, for playing a release that has just been published. Any other web server
// does as well.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

class SiteServer {
 public:
  // At this port when it is free, else at any. Throws std::runtime_error.
  explicit SiteServer(std::filesystem::path folder, int port = 0);
  ~SiteServer();

  int Port() const;
  std::string Url() const { return "http://127.0.0.1:" + std::to_string(Port()); }

 private:
  struct State;
  std::unique_ptr<State> _state;
};
