// A game server on loopback for tests, with real sockets. The test says what the server does with a client, in order,
// on a thread of its own; when that ends, the connection is closed:
//
//   GameServer server([](GameServer::Client& client) {
//     EXPECT_EQ(client.ReadLine(), "token");
//     client.Write("200");
//     for (;;) client.Write(GameServer::Frame(client.ReadBody()));  // until the client goes
//   });
//   ... connect to server.Address() ...
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <thread>

#include "support/loopback.h"

class GameServer {
 public:
  // Every call ends the test's function when the client has gone or the server ends.
  class Client {
   public:
    std::string Read(size_t count);
    std::string ReadLine();  // without its end
    std::string ReadBody();  // of the next frame
    void Write(std::string_view bytes);
    void WriteInPieces(std::string_view bytes, size_t size);  // with a pause after each, so that they arrive one by one
    void Hold();  // reads nothing more
    void Reset();  // the connection breaks, as if the server had died
    void Vanish();  // nothing arrives there any more, and nobody says so

   private:
    friend class GameServer;
    struct Gone {};
    explicit Client(int socket) : _socket(socket) {}
    const int _socket;
  };
  using Serve = std::function<void(Client&)>;

  explicit GameServer(Serve serve);
  ~GameServer();

  std::string Address() const { return "127.0.0.1:" + std::to_string(_listener.port); }
  int Port() const { return _listener.port; }
  int Clients() const { return _clients; }  // so far
  void Close();  // to new clients

  static std::string Frame(std::string_view body);
  // The body of a message to the client.
  static std::string Message(uint16_t id, uint32_t protocolId, uint16_t error, std::string_view payload = {});
  static std::string Number(uint64_t value, int width);  // big-endian

 private:
  void Accept();

  const Serve _serve;
  const Loopback _listener;
  std::atomic<int> _clients = 0;
  std::mutex _lock;
  std::condition_variable _changed;
  std::set<int> _sockets;
  std::thread _thread;
};

// Takes no connection: whoever connects waits for an answer.
class BusyServer {
 public:
  BusyServer();
  ~BusyServer();
  std::string Address() const { return "127.0.0.1:" + std::to_string(_listener.port); }

 private:
  const Loopback _listener{0};
  int _first;  // fills the queue
};
