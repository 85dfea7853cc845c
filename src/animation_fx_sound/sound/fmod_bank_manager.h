// Decides when sound banks are loaded and unloaded: the two master banks at the start, every other one while a sound
// item holds a use of it. It also knows which bank has which event, and keeps the listener where the scene camera
// looks. Sound items call it, and `SoundManager`, once a frame.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/callback.h"
#include "engine/math.h"

namespace animation_fx_sound {

enum class FmodBankLoadState : int32_t { None, Loading, Loaded, Unloaded };

class FMODBankManager {
 public:
  static constexpr int LISTENER_INDEX = 0;
  static constexpr std::array<const char*, 2> MasterBankNameList{"Master", "Master.strings"};
  static constexpr float ListenerRefreshTreashold = 5;  // how far the camera moves before the listener does
  static constexpr int ListenerRefreshFrame = 10;       // calls after each move that do nothing

  using Callback = engine::Callback<void()>;

  static FMODBankManager& Instance();
  FMODBankManager();

  // None when no bank has it. Throws when the scripts lack the list of events.
  static std::optional<std::string> GetEventBankName(const std::string& eventName);

  // Calls back when both are there: at once, or whenever a load, this one or a later one, has brought the last.
  void LoadMasterBankList(Callback callback);
  bool IsMasterBankLoaded() const { return _isMasterBankLoaded; }

  // Counts a use and calls back when the bank is there, maybe inside the call. `errCallback` hears of each failure, and
  // `callback` waits on: the next request, of any bank, tries again. So it is as long as the master banks aren't there.
  void LoadBank(const std::string& bankName, Callback callback = {}, Callback errCallback = {});
  // Gives one use back, or all. With the last one the bank goes, and so do the callbacks that wait for it.
  void UnloadBank(const std::string& bankName, bool forceUnload = false);
  FmodBankLoadState GetState(const std::string& bankName) const;

  // Unloads and forgets everything: the next banks, and the list of events, may be those of another version.
  void ClearFMOD();

  void RefreshCameraListenerPosition();

 private:
  struct Waiting {
    Callback loaded, failed;
  };
  struct Bank {
    FmodBankLoadState state = FmodBankLoadState::None;
    int uses = 0;  // a master bank has one of its own
    std::vector<Waiting> waiting;
  };
  void LoadMasterBanks();
  void LoadWhatIsAwaited();  // the first time, or as it has failed
  void BeginLoad(const std::string& bankName);
  void OnLoadBankFinished(const std::string& bankName, bool isLoaded);
  bool AreMasterBanksThere() const;
  void OnAllMasterBankLoaded();

  std::map<std::string, Bank> _banks;  // those in use
  Callback _allMasterBankLoadCallback;
  bool _isMasterBankLoaded = false;
  std::map<std::string, std::string> _eventBankMapData;

  const engine::Vector2 _screenCenterPoint;
  engine::Vector3 _curCameraPos;  // at the listener's last move
  int _curListenerRefreshFrame = 0;
};

}  // namespace animation_fx_sound
