#pragma once

#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include <Ogre.h>

#include "engine/client/scene/ShaderWarmUp.h"
#include "engine/visual/scene/Visual.h"

namespace Talvaro
{

// Render queue groups. Transparent geometry is drawn after the sky, which would otherwise cover it.
enum RenderQueueGroup : unsigned char
{
	TransparentQueue = 96, // Ogre's late sky is 95, the UI 100
	ParticleQueue = 97,
	LateQueue = 98, // surfaces of a raised render order: a faded wall tints what shines behind it
};

class Application;
class Camera;
class SkinnedRenderer;
class RigMeshes;
class SkinnedProxy;
class Graphics;
class LandscapeProxy;
class Light;
class NodeProxy;
class Renderer;
class Shape;
class ParticleRenderer;
class SurfaceMaterial;

// Renders a peer's scene by keeping Ogre objects in sync with its visual components. Everything stays in the game's
// left-handed space; only the camera projection is mirrored for right-handed Ogre.
class SceneView
{
public:
	SceneView(Application &app, Graphics &graphics);
	~SceneView();

	// Applies all changes since the last call. `seconds` is the elapsed game time.
	void Update(float seconds);

	// The render texture of this name, created on demand. A camera that targets it redraws it every frame.
	Ogre::TexturePtr GetRenderTexture(const std::string &targetTexture, int width, int height);

	// For render proxies.

	Ogre::SceneManager &Scene() const { return scene; }
	Application &App() const { return app; }
	// Cached per shape. Large shapes are split into several meshes for frustum culling.
	const std::vector<Ogre::MeshPtr> &GetMeshes(const Shape &shape);
	// The same meshes with smooth normals, for inverted-hull outlines.
	const std::vector<Ogre::MeshPtr> &GetOutlineMeshes(const Shape &shape);
	RigMeshes &GetRigMeshes(const SkinnedRenderer &skinned);
	void MarkMoved(NodeProxy &view) { moved.push_back(&view); }
	void Unregister(NodeProxy &view);
	void Unregister(SkinnedProxy &view) { skinnedProxies.erase(&view); }
	void Unregister(LandscapeProxy &view) { landscapeProxies.erase(&view); }
	void AddMaterialUser(const SurfaceMaterial &material, Renderer &renderer);
	void RemoveMaterialUser(const SurfaceMaterial &material, Renderer &renderer);

private:
	struct MaterialUse
	{
		unsigned version = 0;
		std::unordered_set<Renderer *> users;
	};
	struct CameraView;
	struct LightingUniforms;

	void SyncVisual(Visual &visual);
	void UpdateCameras();
	void RecreateViewports();
	void UpdateLighting();
	// Writes the point lights nearest to the viewer and returns their number.
	std::size_t PickLamps(const Color &lamplight, LightingUniforms &to);
	void SetMaterialScheme(std::size_t lampCount);
	void UploadUniforms() const;

	Application &app;
	Graphics &graphics;
	Ogre::SceneManager &scene;

	std::map<const Shape *, std::vector<Ogre::MeshPtr>> meshes, outlineMeshes;
	std::map<const void *, std::unique_ptr<RigMeshes>> rigMeshes;
	std::unordered_map<const SurfaceMaterial *, MaterialUse> materials;
	std::vector<NodeProxy *> moved;

	std::unordered_map<Camera *, std::unique_ptr<CameraView>> cameras;
	std::map<std::string, Ogre::TexturePtr> renderTextures;
	bool mustSortCameras = true;
	std::unordered_set<Light *> lights;
	std::unordered_set<SkinnedProxy *> skinnedProxies;
	std::unordered_set<LandscapeProxy *> landscapeProxies;
	std::unique_ptr<ParticleRenderer> particles;
	std::unique_ptr<LightingUniforms> uniforms; // as last uploaded
	ShaderWarmUp warmUp;
	bool hasSky = false;
};

}
