// A content server on loopback for tests, with real sockets and threads. It serves what a test puts there or a
// folder, remembers every request, and misbehaves on demand:
//
//   ContentServer server;
//   server.Put("a/b.ab", bytes);
//   server.Fail("a/b.ab", 2, 503);       // two requests fail, the third gets the bytes
//   ... load server.Url("a/b.ab") ...
//   EXPECT_EQ(server.Requests("a/b.ab").size(), 3u);
//
// For TLS: SetTrustedAuthority(ContentServer::AuthorityFile()) and server.TlsUrl("a/b.ab").
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class ContentServer {
 public:
  // Each plain port serves the same content; one TLS port comes along.
  explicit ContentServer(int plainPorts = 1);
  ~ContentServer();

  std::string Url(std::string_view path = {}, int port = 0) const;
  std::string TlsUrl(std::string_view path = {}) const;
  // From now on nobody listens there, as on a server that is down. Open connections stay.
  void Close(int port);

  // Authority of every TLS port in this process, made anew for each run. It vouches for 127.0.0.1 only.
  static std::filesystem::path AuthorityFile();

  // Paths have no leading slash; a query in the address doesn't matter for the choice. POST and PUT get the content
  // too, or an empty answer where there is none.
  void Put(std::string path, std::string bytes);
  void Remove(const std::string& path);
  void ServeFolder(std::filesystem::path folder);
  // The answer tells no length and ends with the connection.
  void HideLength(const std::string& path);

  // Faults. Each applies to the next `times` requests for the path; several follow one another in the order given.
  static constexpr int Always = -1;
  void Fail(const std::string& path, int times, int status);
  void Silence(const std::string& path, int times);                              // takes the request, says nothing
  void Trickle(const std::string& path, int times, size_t bytes, int everyMilliseconds);
  void Stall(const std::string& path, int times, size_t afterBytes);             // until `Release`
  void CutOff(const std::string& path, int times, size_t afterBytes);            // closes too early
  void SpoilBytes(const std::string& path, int times);                           // right length, wrong content
  void IgnoreRange(const std::string& path, int times);
  void Redirect(const std::string& path, int times, std::string target, int status = 302);
  void LoseConnections();  // the client is in another network: what comes through those of now gets no answer
  void Mend(const std::string& path);  // takes back the faults that wait; running answers are not touched
  void Release();                      // silent and stalled answers go on

  struct Request {
    std::string method, target, path, body;  // the target is what the client sent, the path what it meant
    std::vector<std::pair<std::string, std::string>> headers;
    int port;  // as in `Url`; -1 = TLS
    std::string Header(std::string_view name) const;  // empty when missing
  };
  // In order of arrival, logged before they are answered; all, or those for one path.
  std::vector<Request> Requests(std::string_view path = {}) const;
  int OpenConnections() const;

 private:
  struct State;
  std::unique_ptr<State> _state;
};
