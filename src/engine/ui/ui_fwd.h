// Names of the user interface, for headers that only point to them.
#pragma once

namespace engine {

class Canvas;
class Graphic;
class GraphicRaycaster;
class RectTransform;
class ScrollRect;

}  // namespace engine
