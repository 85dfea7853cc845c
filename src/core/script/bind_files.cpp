#include "core/files/compress_tool.h"
#include "core/files/file_utils.h"
#include "core/files/md5_hash.h"
#include "core/files/path_utils.h"
#include "core/script/bindings.h"
#include "engine/scene/asset.h"
#include "engine/graphics/texture.h"

namespace core {

namespace {
using Path = const std::string&;
using Text = std::string_view;
using lua::ByteView;
using lua::Out;
using Digest = std::optional<Text>;
}  // namespace

void BindFiles(lua::Registry& r) {
  r.cls<FileUtils>("Plugins.Utils.FileUtils")
      .members<&FileUtils::IsDirExists, &FileUtils::IsFileExists, &FileUtils::CreateDir>()
      .fn<[](Path path, Text text) { return FileUtils::CreateTxtFile(path, text); }>("CreateTxtFile")
      .fn<[](Path path, const std::vector<std::string>& lines) { return FileUtils::CreateTxtFile(path, lines); }>(
          "CreateTxtFile")
      .members<&FileUtils::CreateXorFile, &FileUtils::DeleteFile, &FileUtils::MoveFile, &FileUtils::ReadTxtFromFile,
               &FileUtils::ReadXorFile>();
  r.cls<FileUtils_ex>("Plugins.Utils.FileUtils_ex")
      .prop<&FileUtils_ex::cachePath>("cachePath")
      .fn<[](Path path) { return FileUtils_ex::GetFiles(path); }>("GetFiles")
      .fn<[](Path path, Text pattern, int option) { return FileUtils_ex::GetFiles(path, pattern, option); }>("GetFiles",
                                                                                                             0)
      .fn<[](Path path, Out<engine::Texture*>& texture) {
        return FileUtils_ex::GetTextureFromFile(path, texture.value);
      }>("GetTextureFromFile")
      .fn<[](const engine::Texture& texture, Text folder, Text name, int type, Out<std::string>& path) {
        return FileUtils_ex::SaveTexture(texture, folder, name, type, path.value);
      }>("SaveTexture")
      .fn<&FileUtils_ex::SaveTextureToCustomPath>("SaveTextureToCustomPath", 80);
  r.cls<PathUtils>("Plugins.Utils.PathUtils")
      .prop<&PathUtils::root>("root")
      .prop<&PathUtils::resRoot>("resRoot")
      .members<&PathUtils::GetRealFilePath, &PathUtils::GetUpdateUrl>();
  r.enumeration<TextEncoding>("Engine.TextEncoding");
  r.cls<MD5Hash>("Plugins.Utils.MD5Hash")
      .fn<[](ByteView input, std::optional<TextEncoding> encoding) {
        return MD5Hash::Get(input, encoding.value_or(TextEncoding::UTF8));
      }>("Get", std::nullopt)
      .fn<[](ByteView input, Digest check, std::optional<TextEncoding> encoding) {
        return MD5Hash::Verify(input, check, encoding.value_or(TextEncoding::UTF8));
      }>("Verify", std::nullopt);
  r.cls<CompressTool>("Plugins.Utils.CompressTool")
      .members<&CompressTool::Compress, &CompressTool::Decompress, &CompressTool::LoadTextureFromBytes>()
      .fn<&CompressTool::ToLuaBuffer>("ToLuaBuffer", 0, 0)
      .fn<[](const CompressTool::Bytes& bytes, Digest key) { return CompressTool::EncryptXor(bytes, key); }>(
          "EncryptXor")
      .fn<[](Text bytes, Digest key) { return CompressTool::EncryptXor(bytes, key); }>("EncryptXor")
      .fn<[](const CompressTool::Bytes& bytes, Digest key) { return CompressTool::DecryptXor(bytes, key); }>(
          "DecryptXor")
      .fn<[](Text bytes, Digest key) { return CompressTool::DecryptXor(bytes, key); }>("DecryptXor");
}

}  // namespace core
