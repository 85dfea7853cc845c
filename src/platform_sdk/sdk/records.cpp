#include "platform_sdk/sdk/records.h"

namespace platform_sdk::share {

namespace {

ShareItem Item(const char* type) {
  ShareItem item;
  item.shareType = type;
  return item;
}

}  // namespace

ShareItem ShareFactory::createText(const Text& text) {
  ShareItem item = Item(ShareType::text);
  item.desc = text;
  return item;
}

ShareItem ShareFactory::createLink(const Text& title, const Text& desc, const Text& link, const Text& thumbPath) {
  ShareItem item = Item(ShareType::link);
  item.title = title;
  item.desc = desc;
  item.link = link;
  item.thumbPath = thumbPath;
  return item;
}

ShareItem ShareFactory::createImage(const Text& imagePath) {
  ShareItem item = Item(ShareType::image);
  item.imagePath = imagePath;
  return item;
}

ShareItem ShareFactory::createImageWithText(const Text& imagePath, const Text& text) {
  ShareItem item = Item(ShareType::image_with_text);
  item.imagePath = imagePath;
  item.desc = text;
  return item;
}

}  // namespace platform_sdk::share
