#pragma once

#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include <Ogre.h>

#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// Drawing goes from what is solid over the sky to what others shine through, or the sky would cover it.
enum DrawingOrder : unsigned char
{
	DrawClearThings = 96, // Ogre's late sky has 95, the windows have 100
	DrawSparks = 97,
};

class Application;
class Camera;
class Figure;
class FigureShapes;
class FigureView;
class Graphics;
class Light;
class Line;
class PlacedView;
class Renderer;
class Shape;
class SkyLook;
class Sparks;
class SurfaceMaterial;

// Shows a peer's scene: follows what its visual components hold. The game's space is kept everywhere; only the cameras'
// projection turns it round, since the renderer's own is right-handed.
class SceneView
{
public:
	SceneView(Application &app, Graphics &graphics);
	~SceneView();

	// Brings everything in line with the peer, `seconds` of game time after the last call.
	void Update(float seconds);

	// What the camera with this picture name sees, from now on in every frame; empty for as long as there is none.
	Ogre::TexturePtr TextureOf(const std::string &picture, int width, int height);

	// --- For the views of single components.

	Ogre::SceneManager &Scene() const { return scene; }
	Application &App() const { return app; }
	// Shared by all who show the shape. Large ones come in several parts, so that what is out of sight is not drawn.
	const std::vector<Ogre::MeshPtr> &MeshesOf(const Shape &shape);
	// The same without edges, for the line around it.
	const std::vector<Ogre::MeshPtr> &OutlineOf(const Shape &shape);
	FigureShapes &ShapesOf(const Figure &figure);
	void HasMoved(PlacedView &view) { moved.push_back(&view); }
	void Forget(PlacedView &view);
	void Forget(FigureView &view) { figures.erase(&view); }
	void Uses(const SurfaceMaterial &material, Renderer &renderer);
	void UsesNoMore(const SurfaceMaterial &material, Renderer &renderer);

private:
	struct MaterialUse
	{
		unsigned version = 0;
		std::unordered_set<Renderer *> by;
	};
	struct CameraView;
	struct Told;

	void Take(Visual &visual);
	void UpdateCameras();
	void UpdateAir();

	Application &app;
	Graphics &graphics;
	Ogre::SceneManager &scene;

	std::map<const Shape *, std::vector<Ogre::MeshPtr>> meshes, outlines;
	std::map<const void *, std::unique_ptr<FigureShapes>> figureShapes;
	std::unordered_map<const SurfaceMaterial *, MaterialUse> materials;
	std::vector<PlacedView *> moved;

	std::unordered_map<Camera *, std::unique_ptr<CameraView>> cameras;
	std::map<std::string, Ogre::TexturePtr> cameraPictures;
	bool mustSortCameras = true;
	std::unordered_set<Light *> lights;
	std::unordered_set<FigureView *> figures;
	std::unique_ptr<Sparks> sparks;
	std::unique_ptr<Told> told; // to the shaders, of light and air
	bool hasSky = false;
};

}
