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

// Pictures of things and image files, each drawn once for every size in which it is shown, and what cameras see.
class PictureSheet
{
public:
	// `view` shows the cameras' pictures; none without a scene.
	PictureSheet(Application &app, SceneView *view);
	~PictureSheet();

	// Where a picture is, in texels of its texture. Without a texture there is nothing to show.
	struct Part
	{
		Ogre::TexturePtr texture;
		float x = 0.0f, y = 0.0f, w = 0.0f, h = 0.0f;
	};
	// As large as so many pixels of the display.
	Part Find(const Picture &picture, int width, int height);

	// True once after the sheet was full and everything on it was dropped.
	bool WasEmptied() { return std::exchange(wasEmptied, false); }

private:
	struct Key
	{
		std::uint64_t picture;
		std::uint32_t version;
		int width, height;
		auto operator<=>(const Key &) const = default;
	};
	using Pixels = std::vector<std::uint8_t>; // red, green, blue and opacity; colours multiplied by it

	bool Photograph(const ShapeMesh &shape, const Picture &picture, int width, int height, Pixels &pixels);
	bool Read(const Picture &picture, int width, int height, Pixels &pixels);
	Part Store(const Pixels &pixels, int width, int height);

	Application &app;
	SceneView *view;
	std::map<Key, Part> known;
	std::vector<Ogre::TexturePtr> large; // pictures with a texture of their own
	Ogre::TexturePtr sheet, studio;
	Ogre::SceneManager *scene = nullptr; // in which things are photographed
	Ogre::ManualObject *model = nullptr;
	int x = 0, y = 0, row = 0; // where the next picture goes
	bool wasEmptied = false;
};

}
