-- Stores the result as a game would send it to a server: as a compressed protobuf message.
local Compress = Plugins.Utils.CompressTool
local protobuf = require "protobuf"

local Result = {}
local stored

protobuf.load(GameEngine.ResourcesNS.ResCtrl.GetProtoData())

function Result.save(places)
  local day = GameEngine.Utils.TimeUtils.ConvertToTimestamp(2027, 5, 1, 14, 30, 0)
  stored = Compress.Compress(protobuf.encode("race.Result", {day = day, places = places}))
end

function Result.load()
  return protobuf.decode("race.Result", Compress.ToLuaBuffer(Compress.Decompress(stored)))
end

return Result
