// HTTP for the whole system. On the main thread a request is an `HttpRequest`, carried on once a frame by the player;
// a worker thread has many `HttpStream`s at once, and waits for them together. Both take the same `HttpOptions` and
// obey the same rules: the server's certificate is always verified, only http and https are spoken, and no redirect
// leads from https to http.
//
//   auto request = std::make_shared<HttpRequest>(HttpOptions{.url = address}, temporaryFile);
//   request->Send();
//   co_await request;
#pragma once

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/web/request.h"

namespace engine {

enum class HttpMethod { Get, Post, Put };

// In the order of sending or arrival. Names are compared without regard to case.
using HttpHeaders = std::vector<std::pair<std::string, std::string>>;
void SetHeader(HttpHeaders& headers, std::string_view name, std::string value);  // replaces one of that name
std::string_view FindHeader(const HttpHeaders& headers, std::string_view name);  // empty when there is none

struct HttpBody {
  std::string bytes;
  std::string contentType;  // a "Content-Type" among the headers goes before it
};

// The named fields of a form, sent in the order in which they were added; a multipart body as soon as one is a file.
class HttpForm {
 public:
  void Add(std::string name, std::string value);
  void AddFile(std::string name, std::string bytes, std::string fileName,
               std::string contentType = "application/octet-stream");
  HttpBody Body() const;

 private:
  struct Field { std::string name, value, fileName, contentType; };
  std::vector<Field> _fields;
};

struct HttpOptions {
  std::string url;
  HttpMethod method = HttpMethod::Get;
  HttpHeaders headers;
  HttpBody body;  // of POST and PUT
  // Above 0: asks for the bytes from here to the end. A server that heeds it answers with status 206.
  int64_t firstByte = 0;
  // A longer answer is a failure. 0: as the player's `Limits` say. The receiver of an `HttpStream` counts for itself.
  int64_t maxBytes = 0;
  // Longest real time in seconds without a byte moving, before and after the answer has begun; 0 = no limit.
  double responseTimeout = 0, stallTimeout = 0;
};

struct HttpResponse {
  int status = 0;  // 0 until a server has answered
  HttpHeaders headers;
};

// The certificates in this file (PEM) are trusted besides the system's own: for private servers. Empty = none.
// Holds for transfers that begin afterwards, on any thread.
void SetTrustedAuthority(std::filesystem::path certificates);

class HttpTransfer;
struct Connections;

// Main thread only. Dropping the last pointer to a running request closes its connection and calls nobody.
class HttpRequest final : public Request {
 public:
  // With a file, the body of a successful answer is written there anew instead of being kept in memory; the rest of a
  // body, asked for with `firstByte`, is added to what is there. What a failed request wrote stays.
  explicit HttpRequest(HttpOptions options, std::filesystem::path file = {});
  ~HttpRequest() override;

  // Whether any is under way.
  static bool IsAnyOpen();

  void Send() override;
  void Abort() override;
  void Dispose() override;

  const std::string& Url() const override;
  RequestResult Result() const override;
  const std::string& Error() const override;
  const std::string& Data() const override { return _data; }
  int64_t ReceivedBytes() const override;
  const HttpResponse& Response() const;

  // Exactly 0 until the first byte of the body, then above 0 and growing, even when the length is unknown.
  float Progress() const override;
  float UploadProgress() const;

 private:
  class Pump;
  bool Poll() override;
  size_t Receive(std::string_view bytes);

  struct Close { void operator()(std::FILE* file) const { std::fclose(file); } };
  std::filesystem::path _path;
  std::unique_ptr<std::FILE, Close> _file;
  std::string _data;
  int64_t _maxBytes = 0;
  bool _sent = false;
  std::unique_ptr<HttpTransfer> _transfer;
};

// The transfers of one worker thread, carried on together. What ended ones leave open is there for later ones to the
// same servers.
class HttpStreams {
 public:
  HttpStreams();
  // Waits until one of them can go on, or for so long, and carries them on.
  void Advance(std::chrono::milliseconds longest);
  // From any thread: ends the wait, or the next one when none has begun.
  void Wake();

 private:
  friend class HttpStream;
  const std::shared_ptr<Connections> _connections;
};

// One of them, from its making on.
class HttpStream {
 public:
  // Gets the body of a good answer piece by piece, and nothing at its end, where it may still throw: that ends the
  // transfer as a failure. False: the same piece again after `Resume`; the server waits meanwhile.
  using Receiver = std::function<bool(std::string_view)>;

  HttpStream(HttpStreams& streams, HttpOptions options, Receiver receiver);
  ~HttpStream();

  void Resume();
  // After each `Advance`: ends it when it has been silent for too long.
  RequestResult Check();
  const std::string& Error() const;
  const HttpResponse& Response() const;

 private:
  std::unique_ptr<HttpTransfer> _transfer;
};

}  // namespace engine
