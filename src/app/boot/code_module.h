// The game's code as the boot gets it: built into the application, or a shared library that a release brings along. It
// knows the component types of the game by name, the application object first of all.
//
// A library exports one function. What it calls of the system is found in the application itself.
//
//   extern "C" engine::Component* AddGameComponent(engine::GameObject& object, const char* type);   // null: unknown
#pragma once

#include <string>
#include <string_view>

#include "engine/scene/component.h"

namespace app {

class CodeModule {
 public:
  CodeModule() = default;  // the one that is built in
  // Opens these very bytes; the library stays until the process ends. Throws std::runtime_error.
  explicit CodeModule(std::string_view library);

  // Null, and an error in the log, when the module lacks the type.
  engine::Component* AddComponent(engine::GameObject& object, const std::string& type) const;

  // Whether the holder of the private key has signed the bytes. Nothing is, without a public key.
  static bool IsSigned(std::string_view bytes, std::string_view signature);
  static bool IsKey(const std::string& pem);
  // In PEM form. Code that was downloaded runs only when it is signed.
  static std::string& publicKey();

 private:
  using Add = engine::Component* (*)(engine::GameObject& object, const char* type);
  Add _add = nullptr;
};

}  // namespace app
