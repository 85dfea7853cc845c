-- A round of pinball: drag to aim, let go to fire.
local json = require "rapidjson"
local Resources, Tools = GameEngine.ResourcesNS.ResourcesManager.instance, GameEngine.Utils.UGUITools

local STAGE = {
  initial_units = {
    {x = 0.5, y = 0.6, prop_id = 7011005, hp = 4, move_distance = 0.08},
    {x = 0.2, y = 0.7, hp = 3, move_distance = 0.08},
  },
  initial_props = {{x = 0.7, y = 0.5, prop_id = 1, icon = "plus", effect = {{add_ball = 1}}}},
  waves = {{units = {{x = 0.3, y = 0.8, hp = 6, move_distance = 0.08}}}},
}

local function play(screen, board)
  screen:GetComponent("Canvas").worldCamera = GameEngine.Utils.CameraUtils.GetSceneCamera()
  local area = Tools.FindChild(screen, "area")
  local game = Tools.Instantiate(board, area.transform, true):GetComponent("PinBallGameController")
  game:SetupUICameraMode(area.transform)
  game:SetStageParams(5, 0.06, 100, 1, 0.7, 0, 1)  -- balls, speed, ms between them, gravity, bounce, unused, damage
  game:LoadLayout(json.encode(STAGE))

  local score = 0
  game.onHit = function(_, damage) score = score + damage end
  game.onGameOver = function(reason) print(reason .. " after " .. score .. " points") end
  game.onAllCleared = function() print("won with " .. score .. " points") end
  game:BeginStage()
end

return {
  start = function()
    Halvent.HalventEngine.UI.GameLoadingView.Instance:SetActive(false, true)
    Resources:Load("screen", nil, function(screen)
      Resources:Load("board", nil, function(board) play(screen:Instantiate(), board) end)
    end)
  end,
}
