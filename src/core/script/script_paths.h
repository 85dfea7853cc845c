// Where scripts find the types that have no module path of their own: one table for the whole system. Helpers of the
// plug-in layer stand in Plugins.Utils, helpers of the game in GameEngine.Utils, the engine's own types in Engine.
#pragma once

namespace core::paths {

// Plug-in layer
inline constexpr const char* FileUtils = "Plugins.Utils.FileUtils";
inline constexpr const char* FileUtils_ex = "Plugins.Utils.FileUtils_ex";
inline constexpr const char* PathUtils = "Plugins.Utils.PathUtils";
inline constexpr const char* MD5Hash = "Plugins.Utils.MD5Hash";
inline constexpr const char* CompressTool = "Plugins.Utils.CompressTool";
inline constexpr const char* FPS = "Plugins.Utils.FPS";
inline constexpr const char* ApmSystem = "Plugins.Utils.ApmSystem";
inline constexpr const char* ApmSystemHelper = "Plugins.Utils.ApmSystemHelper";

// Game layer
inline constexpr const char* KernelData = "GameEngine.Utils.KernelData";
inline constexpr const char* GameExtensions = "GameEngine.Utils.GameExtensions";
inline constexpr const char* LuaFileManager = "GameEngine.Utils.LuaFileManager";
inline constexpr const char* TimeUtils = "GameEngine.Utils.TimeUtils";
inline constexpr const char* DateTimeUtil = "GameEngine.Utils.DateTimeUtil";
inline constexpr const char* InputExtensions = "GameEngine.Utils.InputExtensions";
inline constexpr const char* RawImageSetter = "GameEngine.Utils.RawImageSetter";
inline constexpr const char* CameraUtils = "GameEngine.Utils.CameraUtils";
inline constexpr const char* ObjectRecorder = "GameEngine.Utils.ObjectRecorder";
inline constexpr const char* NameAndGO = "GameEngine.Utils.NameAndGO";
inline constexpr const char* UILanguageItem = "GameEngine.Utils.UILanguageItem";
inline constexpr const char* HrefText = "GameEngine.Utils.HrefText";
inline constexpr const char* TextGradient = "GameEngine.Utils.TextGradient";
inline constexpr const char* TextTool = "GameEngine.Utils.TextTool";
inline constexpr const char* UIRectUtilityExtensions = "GameEngine.Utils.UIRectUtilityExtensions";
inline constexpr const char* EasyDuck = "GameEngine.Utils.EasyDuck";
inline constexpr const char* DuckFinger = "GameEngine.Utils.DuckFinger";
inline constexpr const char* DuckPhase = "GameEngine.Utils.DuckPhase";
inline constexpr const char* DuckStick = "GameEngine.Utils.DuckStick";
inline constexpr const char* StickType = "GameEngine.Utils.DuckStick.StickType";
inline constexpr const char* TouchSceneHelper = "GameEngine.Utils.TouchSceneHelper";
inline constexpr const char* TouchStartFunc = "GameEngine.Utils.TouchSceneHelper.TouchStartFunc";
inline constexpr const char* TouchUpdateFunc = "GameEngine.Utils.TouchSceneHelper.TouchUpdateFunc";
inline constexpr const char* TouchClickFunc = "GameEngine.Utils.TouchSceneHelper.TouchClickFunc";
inline constexpr const char* TouchUpFunc = "GameEngine.Utils.TouchSceneHelper.TouchUpFunc";
inline constexpr const char* UGUITools = "GameEngine.Utils.UGUITools";
inline constexpr const char* GameObjectHelper = "GameEngine.Utils.GameObjectHelper";
inline constexpr const char* UIAnimationHelper = "GameEngine.Utils.UIAnimationHelper";
inline constexpr const char* UGUIClickHandler = "GameEngine.Utils.UGUIClickHandler";
inline constexpr const char* UGUIGuideClickHandler = "GameEngine.Utils.UGUIGuideClickHandler";
inline constexpr const char* UGUIGuidePressHandler = "GameEngine.Utils.UGUIGuidePressHandler";
inline constexpr const char* UGUIPointerUpDownHandler = "GameEngine.Utils.UGUIPointerUpDownHandler";
inline constexpr const char* ClickEvtDelegate = "GameEngine.Utils.UGUIClickHandler.ClickEvtDelegate";
inline constexpr const char* GuideClickEvtDelegate = "GameEngine.Utils.UGUIGuideClickHandler.ClickEvtDelegate";
inline constexpr const char* GuidePointerEvtDelegate = "GameEngine.Utils.UGUIGuidePressHandler.PointerEvtDelegate";
inline constexpr const char* PointerEvtDelegate = "GameEngine.Utils.UGUIPointerUpDownHandler.PointerEvtDelegate";
inline constexpr const char* WXTouchEventHandler = "GameEngine.Utils.WXTouchEventHandler";
inline constexpr const char* UIColorPicker = "GameEngine.Utils.UIColorPicker";
inline constexpr const char* ColorValues = "GameEngine.Utils.ColorValues";
inline constexpr const char* PickerComType = "GameEngine.Utils.PickerComType";
inline constexpr const char* UIBoxSlider = "GameEngine.Utils.UIBoxSlider";
inline constexpr const char* UIColorHSBoxSlider = "GameEngine.Utils.UIColorHSBoxSlider";
inline constexpr const char* UITriangleSlider = "GameEngine.Utils.UITriangleSlider";
inline constexpr const char* UIMask = "GameEngine.Utils.UIMask";
inline constexpr const char* ScreenCaptureHelper = "GameEngine.Utils.ScreenCaptureHelper";

// The user interface
inline constexpr const char* UniBG = "Halvent.HalventEngine.UI.UniBG";
inline constexpr const char* CanvasDepth = "Halvent.HalventEngine.UI.CanvasDepth";

// The game-server connection
inline constexpr const char* SocketClient = "Halvent.HalventEngine.Base.SocketClient";
inline constexpr const char* NetStatus = "Halvent.HalventEngine.Base.NetStatus";
inline constexpr const char* NetMsgCallFunc = "Halvent.HalventEngine.Base.NetMsgCallFunc";
inline constexpr const char* NetStatusCallFunc = "Halvent.HalventEngine.Base.NetStatusCallFunc";
inline constexpr const char* ErrorCloseCallFunc = "Halvent.HalventEngine.Base.ErrorCloseCallFunc";

// Physics of the game: global names
inline constexpr const char* Box2DManager = "Box2DManager";
inline constexpr const char* Box2DRayCastUtils = "Box2DRayCastUtils";
inline constexpr const char* NormalCollisionInfo = "NormalCollisionInfo";
inline constexpr const char* BulletCollisionInfo = "BulletCollisionInfo";
inline constexpr const char* Box2DBody = "Box2DBody";
inline constexpr const char* Box2DBodyBullet = "Box2DBodyBullet";
inline constexpr const char* Box2DBodyObstacle = "Box2DBodyObstacle";
inline constexpr const char* Box2DBodyBalloon = "Box2DBodyBalloon";
inline constexpr const char* Box2DBodyFreeFly = "Box2DBodyFreeFly";
inline constexpr const char* Box2DBodySnowball = "Box2DBodySnowball";
inline constexpr const char* Box2DBodyUnit = "Box2DBodyUnit";
inline constexpr const char* Box2DBodyVolcano = "Box2DBodyVolcano";
inline constexpr const char* Box2DBodyWind = "Box2DBodyWind";
inline constexpr const char* Box2DAnchorRotation = "Box2DAnchorRotation";
inline constexpr const char* Box2DAnchorTranslation = "Box2DAnchorTranslation";
inline constexpr const char* Box2DCustomData = "Box2DCustomData";
inline constexpr const char* Box2DRenderer = "Box2DRenderer";
inline constexpr const char* FixturePoints = "FixturePoints";
inline constexpr const char* FixtureShapeType = "FixtureShapeType";
inline constexpr const char* CollisionCategory = "CollisionCategory";
inline constexpr const char* OBJ_TYPE = "OBJ_TYPE";
inline constexpr const char* TargetFixRotation = "TargetFixRotation";

// Large and free scenes: global names
inline constexpr const char* GridSceneCtrl = "GridSceneCtrl";
inline constexpr const char* GridCam = "GridCam";
inline constexpr const char* GridMapDataAsset = "GridMapDataAsset";
inline constexpr const char* Scene2DNavMeshHelper = "Scene2DNavMeshHelper";
inline constexpr const char* WarFog = "WarFog";

// The render pipeline
inline constexpr const char* MiniAdditionalCameraData = "PalomiteEngine.Rendering.Mini.MiniAdditionalCameraData";

// The engine
inline constexpr const char* GameObject = "Engine.GameObject";
inline constexpr const char* Transform = "Engine.Transform";
inline constexpr const char* Component = "Engine.Component";
inline constexpr const char* ByteArray = "Engine.ByteArray";
inline constexpr const char* TextEncoding = "Engine.TextEncoding";
inline constexpr const char* Vector2 = "Engine.Vector2";
inline constexpr const char* Vector3 = "Engine.Vector3";
inline constexpr const char* Vector4 = "Engine.Vector4";
inline constexpr const char* Matrix4x4 = "Engine.Matrix4x4";
inline constexpr const char* Color = "Engine.Color";
inline constexpr const char* Texture = "Engine.Texture";
inline constexpr const char* TextAsset = "Engine.TextAsset";
inline constexpr const char* Font = "Engine.Font";
inline constexpr const char* DateTime = "Engine.DateTime";
inline constexpr const char* Touch = "Engine.Touch";
inline constexpr const char* ComponentType = "Engine.ComponentType";
inline constexpr const char* Camera = "Engine.Camera";
inline constexpr const char* CameraStack = "Engine.CameraStack";
inline constexpr const char* RectTransform = "Engine.RectTransform";
inline constexpr const char* ParticleSystem = "Engine.ParticleSystem";
inline constexpr const char* Shader = "Engine.Shader";
inline constexpr const char* Sprite = "Engine.Sprite";
inline constexpr const char* WebRequest = "Engine.WebRequest";
inline constexpr const char* Routine = "Engine.Routine";
inline constexpr const char* RawImage = "Engine.RawImage";
inline constexpr const char* Canvas = "Engine.Canvas";
inline constexpr const char* CanvasGroup = "Engine.CanvasGroup";
inline constexpr const char* Mask = "Engine.Mask";
inline constexpr const char* Graphic = "Engine.Graphic";
inline constexpr const char* Image = "Engine.Image";
inline constexpr const char* Text = "Engine.Text";
inline constexpr const char* Selectable = "Engine.Selectable";
inline constexpr const char* Button = "Engine.Button";
inline constexpr const char* Toggle = "Engine.Toggle";
inline constexpr const char* ToggleGroup = "Engine.ToggleGroup";
inline constexpr const char* Slider = "Engine.Slider";
inline constexpr const char* ScrollRect = "Engine.ScrollRect";
inline constexpr const char* InputField = "Engine.InputField";
inline constexpr const char* LayoutGroup = "Engine.LayoutGroup";
inline constexpr const char* LinearLayoutGroup = "Engine.LinearLayoutGroup";
inline constexpr const char* HorizontalLayoutGroup = "Engine.HorizontalLayoutGroup";
inline constexpr const char* VerticalLayoutGroup = "Engine.VerticalLayoutGroup";
inline constexpr const char* GridLayoutGroup = "Engine.GridLayoutGroup";
inline constexpr const char* LayoutElement = "Engine.LayoutElement";
inline constexpr const char* ContentSizeFitter = "Engine.ContentSizeFitter";
inline constexpr const char* PointerEventData = "Engine.PointerEventData";

}  // namespace core::paths
