// The tables that the producer tools write with their platform's binary serialiser: a map from text to a list of texts,
// as an MS-NRBF stream. The reader takes that one shape in every form the format allows for it and builds nothing else:
// such streams are downloaded.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace core {

using TextLists = std::map<std::string, std::vector<std::string>, std::less<>>;

std::optional<TextLists> ReadNrbf(std::string_view bytes, std::string* error = nullptr);

// For the producer tools and tests.
std::string WriteNrbf(const TextLists& lists);

}  // namespace core
