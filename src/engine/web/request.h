// What every load by address has in common, from the network (`HttpRequest`) or from a file (`LocalRequest`): it is
// made, sent once, and read once a frame until it is done. Nothing ends inside `Send`.
//
//   auto request = std::make_shared<LocalRequest>(address);
//   request->Send();
//   co_await request;
//   if (request->Result() == RequestResult::Success) Use(request->Data());
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/async_operation.h"

namespace engine {

enum class RequestResult { InProgress, Success, Error };

class Request : public AsyncOperation, public std::enable_shared_from_this<Request> {
 public:
  virtual void Send() = 0;
  // Ends a running request with an error. `IsDone` follows with the next frame, as for every other end.
  virtual void Abort() = 0;
  // Aborts, and lets go of the data and of `completed`.
  virtual void Dispose() = 0;

  virtual const std::string& Url() const = 0;
  virtual RequestResult Result() const = 0;
  // Why it failed; empty otherwise.
  virtual const std::string& Error() const = 0;
  // The bytes so far: text may be read while it arrives.
  virtual const std::string& Data() const = 0;
  virtual int64_t ReceivedBytes() const = 0;
};

}  // namespace engine
