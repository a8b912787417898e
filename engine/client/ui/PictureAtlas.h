#pragma once

#include <map>
#include <vector>

#include <Ogre.h>

#include "engine/ui/paint/Picture.h"

namespace Talvaro
{

class Application;
class SceneView;
struct ShapeMesh;

// A shelf-packed texture atlas of rendered shapes and decoded images, cached per display size. Also resolves camera
// pictures to their render targets.
class PictureAtlas
{
public:
	// `view` provides the cameras' render targets and may be null.
	PictureAtlas(Application &app, SceneView *view);
	~PictureAtlas();

	// A picture's rectangle in texels. The texture is null if there is nothing to show.
	struct Region
	{
		Ogre::TexturePtr texture;
		float x = 0.0f, y = 0.0f, w = 0.0f, h = 0.0f;
	};
	// The size is in display pixels.
	Region Find(const Picture &picture, int width, int height);

	// True once after the atlas overflowed and was cleared.
	bool WasEvicted() { return std::exchange(wasEvicted, false); }

private:
	struct Key
	{
		std::uint64_t picture;
		std::uint32_t version;
		int width, height;
		auto operator<=>(const Key &) const = default;
	};
	using Pixels = std::vector<std::uint8_t>; // RGBA with premultiplied alpha

	bool RenderShape(const ShapeMesh &shape, const Picture &picture, int width, int height, Pixels &pixels);
	bool DecodeImage(const Picture &picture, int width, int height, Pixels &pixels);
	Region Store(const Pixels &pixels, int width, int height);

	Application &app;
	SceneView *view;
	std::map<Key, Region> cache;
	std::vector<Ogre::TexturePtr> standalone; // pictures too large for the atlas
	Ogre::TexturePtr atlas;
	std::map<std::uint32_t, Ogre::TexturePtr> renderTargets; // by width and height
	Ogre::SceneManager *scene = nullptr;                     // off-screen scene for rendering shapes
	Ogre::Camera *camera = nullptr;
	Ogre::ManualObject *model = nullptr;
	int x = 0, y = 0, shelfHeight = 0; // packing cursor
	bool wasEvicted = false;
};

}
