#include "engine/asset.h"
#include "terrain/bindings.h"
#include "terrain/land/land.h"
#include "terrain/land/map_studio.h"

namespace terrain {

namespace {

using engine::TextAsset;

// Land files come as text assets or as bytes.
std::string_view BytesOf(const TextAsset& file) { return file.Bytes(); }
std::string_view BytesOf(lua::ByteView bytes) { return bytes; }

template <class T, class File>
std::shared_ptr<T> New(File file) { return std::make_shared<T>(BytesOf(file)); }

template <class File>
LandData& Insert(LandDatas& set, int32_t id, File file) { return set.insert_land_data(id, BytesOf(file)); }

template <class File>
LandData& InsertAt(LandDatas& set, int32_t id, File file, int32_t land_left, int32_t land_bottom) {
  return set.insert_land_data_with_pos(id, BytesOf(file), land_left, land_bottom);
}

// Writes a static setting.
template <auto Place, class T = std::remove_reference_t<decltype(Place())>>
void Assign(T value) { Place() = value; }

}  // namespace

void BindLand(lua::Registry& r) {
  r.cls<LandPos>("GameEngine.FightLand.LandPos").prop<[] { return LandPos::empty; }>("empty");
  r.cls<LandSize>("GameEngine.FightLand.LandSize").ctor<int32_t, int32_t>();
  r.cls<LandBorder>("GameEngine.FightLand.LandBorder");
  r.cls<LandWBorder>("GameEngine.FightLand.LandWBorder");

  r.cls<LandDatas>("GameEngine.FightLand.LandDatas")
      .fn<&New<LandDatas, const TextAsset&>>("New")
      .fn<&New<LandDatas, lua::ByteView>>("New")
      .fn<&Insert<const TextAsset&>>("insert_land_data")
      .fn<[](LandDatas& set, int32_t id, const TextAsset& file, bool /*is_compress*/) -> LandData& {
        return Insert<const TextAsset&>(set, id, file);
      }>("insert_land_data")
      .fn<&Insert<lua::ByteView>>("insert_land_data")
      .fn<&InsertAt<const TextAsset&>>("insert_land_data_with_pos")
      .fn<&InsertAt<lua::ByteView>>("insert_land_data_with_pos")
      .fn<&LandDatas::del_land_data>("del_land_data")
      .fn<&LandDatas::set_land_data_pos>("set_land_data_pos")
      .fn<&LandDatas::set_land_can_destroy>("set_land_can_destroy")
      .fn<&LandDatas::get_data>("get_data")
      .fn<&LandDatas::set_data>("set_data")
      .fn<&LandDatas::SetMapBorder>("SetMapBorder")
      .fn<&LandDatas::GetMapBorder>("GetMapBorder")
      .fn<&LandDatas::GetMapSize>("GetMapSize")
      .fn<&LandDatas::get_cur_lands_border>("get_cur_lands_border")
      .fn<&LandDatas::get_cur_lands_size>("get_cur_lands_size")
      .fn<&LandDatas::destory>("destory")
      .prop<&LandDatas::land_size>("land_size")
      .prop<&LandDatas::land_w_border>("land_w_border")
      .prop<&LandDatas::world_to_land_factor>("world_to_land_factor");

  r.cls<HoleLandData>("GameEngine.FightLand.HoleLandData")
      .fn<&New<HoleLandData, const TextAsset&>>("New")
      .fn<&HoleLandData::get_data>("get_data")
      .fn<&HoleLandData::get_width>("get_width")
      .fn<&HoleLandData::get_height>("get_height")
      .fn<[](HoleLandData& shape, int32_t x, lua::Out<std::optional<std::vector<uint32_t>>>& ranges) {
        if (const auto runs = shape.get_height_edge(x); !runs.empty()) ranges = std::vector(runs.begin(), runs.end());
      }>("get_height_edge")
      .fn<&HoleLandData::destory>("destory");

  r.cls<Land>("GameEngine.FightLand.Land")
      .ctor<>()
      .fn<&Land::init>("init")
      .fn<&Land::destory>("destory")
      .fn<&Land::get_data>("get_data")
      .fn<&Land::set_data>("set_data")
      .fn<&Land::land_to_world_pos>("land_to_world_pos")
      .fn<&Land::is_land_pos_empty>("is_land_pos_empty")
      .fn<&Land::is_land_pos_can_destroy>("is_land_pos_can_destroy")
      .fn<&Land::the_track_is_hit_land>("the_track_is_hit_land")
      .fn<&Land::walk_on_land>("walk_on_land")
      .fn<&Land::can_walk_ahead>("can_walk_ahead")
      .fn<&Land::get_touch>("get_touch")
      .fn<&Land::get_touch_xy>("get_touch_xy")
      .fn<&Land::get_angle>("get_angle")
      .fn<&Land::get_land_edge_angle>("get_land_edge_angle")
      .fn<&Land::find_land_cross_point>("find_land_cross_point")
      .fn<&Land::destory_by_other_land_data>("destory_by_other_land_data");

  r.cls<MapStudio>("Mapstudio.MapStudio")
      .fn<&MapStudio::StartGeneration>("StartGeneration")
      .fn<&MapStudio::UpdateGeneration>("UpdateGeneration")
      .fn<&MapStudio::GetGenerationProgress>("GetGenerationProgress")
      .fn<&MapStudio::GetMapBorder>("GetMapBorder")
      .fn<&MapStudio::GetSceneBorder>("GetSceneBorder")
      .fn<&MapStudio::GetMapWidthHeight>("GetMapWidthHeight")
      .fn<&MapStudio::GetBinaryServerLandChunkData>("GetBinaryServerLandChunkData")
      .fn<&MapStudio::GetBinaryServerMapChunkData>("GetBinaryServerMapChunkData")
      .fn<&MapStudio::GetBinaryServerChunkInfoData>("GetBinaryServerChunkInfoData")
      .fn<&MapStudio::SaveLandServerConfig>("SaveLandServerConfig")
      .fn<&MapStudio::GenClientMapImageTexture>("GenClientMapImageTexture")
      .fn<&MapStudio::GenClientMapImage>("GenClientMapImage")
      .fn<&MapStudio::SaveLocalImageFile>("SaveLocalImageFile")
      .fn<&MapStudio::GenServerFiles>("GenServerFiles")
      .fn<&MapStudio::ClearEnvPhase>("ClearEnvPhase")
      .fn<&MapStudio::ClearTexPhase>("ClearTexPhase")
      .fn<&MapStudio::ClearAllEnv>("ClearAllEnv")
      .fn<&MapStudio::SetShaderAndLayer>("SetShaderAndLayer")
      .prop<&MapStudio::binaryLandBaseData>("binaryLandBaseData")
      .prop<&MapStudio::binaryLandDestroyData>("binaryLandDestroyData")
      .prop<&MapStudio::binaryLandNotDestroyData>("binaryLandNotDestroyData")
      .prop<&MapStudio::lenPerUnit, &Assign<&MapStudio::lenPerUnit>>("lenPerUnit")
      .prop<&MapStudio::needColliderData, &Assign<&MapStudio::needColliderData>>("needColliderData")
      .prop<&MapStudio::mapBorder, &Assign<&MapStudio::mapBorder>>("mapBorder")
      .prop<&MapStudio::sceneBorder, &Assign<&MapStudio::sceneBorder>>("sceneBorder")
      .prop<&MapStudio::mapWidhtHeight, &Assign<&MapStudio::mapWidhtHeight>>("mapWidhtHeight");
}

}  // namespace terrain
