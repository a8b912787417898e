#pragma once

#include <array>

#include "engine/client/scene/MeshUpload.h"
#include "engine/client/scene/NodeProxy.h"
#include "engine/visual/animation/SkinnedRenderer.h"

namespace Talvaro
{

// The GPU meshes of a rig. All characters share the vertex buffers; those with the same outfit also share an index
// buffer.
class RigMeshes
{
public:
	static constexpr int LodCount = 3; // near, middle, far

	explicit RigMeshes(const CharacterRig &rig);

	// Large enough for any pose: lying, lunging or with raised arms.
	Ogre::AxisAlignedBox Bounds() const;
	// A single draw call for a body and its outfit.
	Ogre::RenderOperation GetRenderOperation(const std::vector<std::string> &pieces, int lod);

private:
	struct Lod
	{
		UploadedMesh mesh; // the vertices of all pieces
		std::map<std::string, std::vector<std::uint32_t>> indicesByPiece;
		std::map<std::string, std::unique_ptr<Ogre::IndexData>> indexDataByOutfit;
	};
	std::array<Lod, LodCount> lods;
};

// The render proxy of a SkinnedRenderer. Skinning runs in the vertex shader.
class SkinnedProxy : public NodeProxy, public Ogre::SimpleRenderable
{
public:
	SkinnedProxy(SceneView &view, SkinnedRenderer &renderer);
	~SkinnedProxy() override;

	void Update();
	// Call every frame, after the poses are computed.
	void SelectLod(const Vector3 &cameraPosition);

	void getRenderOperation(Ogre::RenderOperation &operation) override;
	void _updateCustomGpuParameter(const Ogre::GpuProgramParameters::AutoConstantEntry &constant,
								   Ogre::GpuProgramParameters *parameters) const override;
	void _updateRenderQueue(Ogre::RenderQueue *queue) override;
	Ogre::Real getBoundingRadius() const override { return 2.0f; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *camera) const override;

private:
	// Draws the mesh again as an inverted hull.
	struct OutlinePass;

	SkinnedRenderer &renderer;
	Appearance appearance;
	std::array<Ogre::RenderOperation, RigMeshes::LodCount> operations;
	std::span<const Matrix4> palette; // of the skeleton's owner; valid for this frame
	std::unique_ptr<OutlinePass> outlinePass;
	int lod = 0;
};

}
