// The one background picture that all boot and loading screens share. Every background object shows it as a square that
// covers the screen, behind its siblings. When another picture has arrived, all of them switch to it.
//
//   UniBG::Instance().Init(path, std::make_shared<SLUniBGLoader>());
//   GameObject& background = UniBG::Instance().AddBG(screen.GetTransform());
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/parts.h"
#include "engine/scene/game_object.h"
#include "engine/ui/ui_image.h"
#include "resources/pictures/uni_bg_loader.h"

namespace ui {

class UniBG {
 public:
  using Loader = std::shared_ptr<resources::UniBGLoader>;

  static UniBG& Instance() { return engine::Part<UniBG>(); }

  // Begins anew, with this picture. What is there shows the former one until it has come.
  void Init(const std::string& bgPath, Loader loader);
  // Another picture. The path of the last time does nothing.
  void Reload(const std::string& bgPath);
  // What the former one still loads arrives all the same.
  void SetBGLoader(Loader loader);
  // The next `Reload` loads whatever the path is.
  void ClearBGPath() { _lastBGPath.clear(); }

  engine::GameObject& AddBG(engine::Transform& parent);
  // The object stays, and keeps its picture.
  void RemoveBG(const engine::GameObject* bgGO);
  static void DestroyBG(engine::GameObject* bgGO) { engine::GameObject::Destroy(bgGO); }
  engine::Texture* GetMainTex() const { return _item ? _item->tex() : nullptr; }

  // Lets go of picture, loader and objects. These stay.
  void Destroy();

  class UniBGComponet : public engine::Component {
   public:
    void SetParent(engine::Transform& parent);
    void SetTexture(engine::Texture* tex);
    void ResizeImg();

    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;

   private:
    engine::Ref<engine::UiImage> _img;
    engine::Ref<engine::Material> _imgMat;
  };

 private:
  using Item = std::shared_ptr<resources::UniBGLoader::LoadItem>;
  void StartLoad(const std::string& bgPath);
  void OnLoaded(const Item& item);
  void Forget(const engine::GameObject& background);
  // Destroys it, unless somebody shows it still.
  void LetGo(const Item& item) const;

  std::string _lastBGPath;
  std::vector<Loader> _loaders;  // the last one is asked; those before it may still bring something
  Item _item;
  std::vector<engine::Ref<engine::GameObject>> _bgList;
  struct Removed {
    engine::Ref<engine::GameObject> background;
    Item picture;
  };
  std::vector<Removed> _removed;
};

}  // namespace ui
