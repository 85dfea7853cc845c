// The unit in which the game-server connection moves bytes: one buffer holds one packet, which is a big-endian length
// and that many bytes. Buffers come out of a pool and go back by themselves, on any thread, so that a steady flow of
// messages allocates nothing. One thread at a time works with a buffer.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace net {

class SNBuffer {
 public:
  static constexpr size_t PrefixSize = 4;
  // A buffer that grew beyond this gives its memory back, or one large message would stay with every buffer.
  static constexpr size_t KeptCapacity = 1024;

  class Pool;
  struct Recycle {
    void operator()(SNBuffer* buffer) const;
    Pool* pool = nullptr;
  };
  using Ptr = std::unique_ptr<SNBuffer, Recycle>;

  // An outgoing packet: begin, write its fields, end. The result is the length of the whole packet.
  void BeginPacket() { _bytes.assign(PrefixSize, '\0'); }
  void WritePacketUInt16(uint16_t value) { WriteNumber(value, 2); }
  void WritePacketUInt32(uint32_t value) { WriteNumber(value, 4); }
  void Write(std::string_view bytes) { _bytes += bytes; }
  int32_t EndPacket();

  // The length that stands at the offset; none as long as it isn't there whole.
  std::optional<uint32_t> PeekPacketSize(size_t offset = 0) const;

  std::string_view Packet() const { return _bytes; }
  std::string_view Body() const { return std::string_view(_bytes).substr(PrefixSize); }

 private:
  void WriteNumber(uint32_t value, int width);
  std::string _bytes;
};

// Must outlive its buffers.
class SNBuffer::Pool {
 public:
  Ptr Create();
  // Forgets the free buffers; those in use come back later.
  void ReleaseUnusedMemory();

 private:
  friend struct Recycle;
  std::mutex _lock;
  std::vector<std::unique_ptr<SNBuffer>> _free;
};

}  // namespace net
