#include "engine/preferences.h"

#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include "engine/console.h"
#include "engine/file_io.h"

namespace engine {

Preferences::Preferences(std::filesystem::path file) : _file(std::move(file)) {
  const auto text = ReadFile(_file);
  if (!text) return;
  rapidjson::Document document;
  document.Parse<rapidjson::kParseIterativeFlag | rapidjson::kParseNanAndInfFlag>(text->data(), text->size());
  if (document.HasParseError() || !document.IsObject()) return;
  for (const auto& [name, value] : document.GetObject()) {
    std::string key(name.GetString(), name.GetStringLength());
    if (value.IsInt()) _values[key] = value.GetInt();
    else if (value.IsNumber()) _values[key] = float(value.GetDouble());
    else if (value.IsString()) _values[key] = std::string(value.GetString(), value.GetStringLength());
  }
}

void Preferences::Set(std::string key, Value value) {
  _values[std::move(key)] = std::move(value);
  _changed = true;
}

void Preferences::DeleteKey(std::string_view key) {
  if (const auto found = _values.find(key); found != _values.end()) {
    _values.erase(found);
    _changed = true;
  }
}

void Preferences::DeleteAll() {
  _values.clear();
  _changed = true;
}

bool Preferences::Save() {
  if (!_changed) return true;
  rapidjson::StringBuffer text;
  // JSON knows no infinity, but a lost file would be worse.
  rapidjson::Writer<rapidjson::StringBuffer, rapidjson::UTF8<>, rapidjson::UTF8<>, rapidjson::CrtAllocator,
                    rapidjson::kWriteNanAndInfFlag> writer(text);
  writer.StartObject();
  for (const auto& [key, value] : _values) {
    writer.Key(key.data(), rapidjson::SizeType(key.size()));
    if (const int* number = std::get_if<int>(&value)) writer.Int(*number);
    else if (const float* real = std::get_if<float>(&value)) writer.Double(*real);
    else writer.String(std::get<std::string>(value).data(), rapidjson::SizeType(std::get<std::string>(value).size()));
  }
  writer.EndObject();
  std::error_code ignored;  // the write below tells
  std::filesystem::create_directories(_file.parent_path(), ignored);
  std::string error;
  if (!ReplaceFile(_file, {text.GetString(), text.GetSize()}, &error)) {
    Console::Error("preferences not saved: " + error);
    return false;
  }
  _changed = false;
  return true;
}

}  // namespace engine
