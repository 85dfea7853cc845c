// Brings a sound bank, the file "FMOD/NAME.bank", into the audio engine: out of the persistent store, else out of the
// application package, else from the content server. The last two leave a copy in the store.
#pragma once

#include <string>

#include "engine/callback.h"
#include "engine/scene/routine.h"

namespace animation_fx_sound {

// A use of the bank is counted where it worked.
using BankLoadFinished = engine::Callback<void(const std::string& bankName, bool isLoaded)>;

// Calls back once; inside the first step when the bank is open or in the store.
engine::Routine LoadBankFile(std::string bankName, BankLoadFinished onLoadFinished);

}  // namespace animation_fx_sound
