#include "engine/client/scene/SkinnedProxy.h"

#include "engine/client/scene/SceneView.h"
#include "engine/visual/scene/Outline.h"

namespace Talvaro
{

RigMeshes::RigMeshes(const CharacterRig &rig)
{
	for (int lod = 0; lod < LodCount; ++lod)
	{
		Lod &data = lods[lod];
		ShapeBuilder builder(&rig.GetSkeleton(), lod);
		ShapeMesh all;
		std::vector<std::pair<std::string, std::size_t>> ends;
		for (const Shape *piece : rig.pieces)
			if (piece)
			{
				all.Add(builder.Build(*piece), Zero, IdentityRotation, One);
				ends.emplace_back(piece->Name(), all.vertices.size());
			}
		data.mesh = UploadVertices(all, true);
		auto from = data.mesh.indices.begin();
		for (const auto &[piece, end] : ends)
		{
			data.indicesByPiece[piece].assign(from, data.mesh.indices.begin() + static_cast<std::ptrdiff_t>(end));
			from = data.mesh.indices.begin() + static_cast<std::ptrdiff_t>(end);
		}
		data.mesh.indices.clear();
	}
}

Ogre::AxisAlignedBox RigMeshes::Bounds() const
{
	const Ogre::AxisAlignedBox &bindPose = lods[0].mesh.bounds;
	const float height = bindPose.isNull() ? 0.0f : bindPose.getMaximum().y, reach = std::max(height * 0.8f, 1.5f);
	return {-reach, -0.3f, -reach, reach, height + 0.7f, reach};
}

Ogre::RenderOperation RigMeshes::GetRenderOperation(const std::vector<std::string> &pieces, int lod)
{
	Lod &data = lods[lod];
	std::string outfit;
	for (const std::string &piece : pieces)
		outfit += piece + " ";
	std::unique_ptr<Ogre::IndexData> &indexData = data.indexDataByOutfit[outfit];
	if (!indexData)
	{
		std::vector<std::uint32_t> indices;
		for (const std::string &piece : pieces)
			if (const auto found = data.indicesByPiece.find(piece); found != data.indicesByPiece.end())
				indices.insert(indices.end(), found->second.begin(), found->second.end());
		indexData = UploadIndices(indices, data.mesh.vertices->vertexCount);
	}
	Ogre::RenderOperation operation;
	operation.operationType = Ogre::RenderOperation::OT_TRIANGLE_LIST;
	operation.vertexData = data.mesh.vertices.get();
	operation.indexData = indexData.get();
	operation.useIndexes = true;
	return operation;
}

struct SkinnedProxy::OutlinePass : Ogre::Renderable
{
	SkinnedProxy &owner;
	Ogre::MaterialPtr material = Ogre::MaterialManager::getSingleton().getByName("SkinnedOutline");

	explicit OutlinePass(SkinnedProxy &owner) : owner(owner) {}
	const Ogre::MaterialPtr &getMaterial() const override { return material; }
	void getRenderOperation(Ogre::RenderOperation &operation) override { owner.getRenderOperation(operation); }
	void getWorldTransforms(Ogre::Matrix4 *matrix) const override { *matrix = Ogre::Matrix4::IDENTITY; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *camera) const override
	{
		return owner.getSquaredViewDepth(camera);
	}
	const Ogre::LightList &getLights() const override { return owner.queryLights(); }
	void _updateCustomGpuParameter(const Ogre::GpuProgramParameters::AutoConstantEntry &constant,
								   Ogre::GpuProgramParameters *parameters) const override
	{
		if (constant.data < 2)
			owner._updateCustomGpuParameter(constant, parameters);
		else
			Renderable::_updateCustomGpuParameter(constant, parameters);
	}
};

SkinnedProxy::SkinnedProxy(SceneView &view, SkinnedRenderer &renderer) : NodeProxy(view, renderer), renderer(renderer)
{
	node->attachObject(this);
}

SkinnedProxy::~SkinnedProxy()
{
	view.Unregister(*this);
	node->detachObject(this);
}

void SkinnedProxy::Update()
{
	if (!renderer.rig || !renderer.IsRunning())
		return SetVisible(false);
	TrackMaterials(renderer.Materials(), renderer);
	appearance = renderer.ResolveAppearance();
	extraScale = appearance.height;
	std::vector<std::string> pieces = appearance.pieces;
	pieces.insert(pieces.end(), renderer.Props().begin(), renderer.Props().end());
	RigMeshes &meshes = view.GetRigMeshes(renderer);
	setBoundingBox(meshes.Bounds());
	for (int i = 0; i < RigMeshes::LodCount; ++i)
	{
		operations[i] = meshes.GetRenderOperation(pieces, i);
		// Tiny pieces vanish at a coarser LOD, and OGRE crashes on an operation without an index buffer.
		if (i > 0 && operations[i].indexData->indexCount == 0)
			operations[i] = operations[i - 1];
	}

	const MaterialBinding binding =
		BindMaterial(renderer.Materials().empty() ? nullptr : renderer.Materials().front(), renderer, "Skinned");
	setVisible(binding.material != nullptr);
	if (binding.material)
		setMaterial(binding.material);
	setCustomParameter(2, binding.tint);
	setRenderQueueGroup(binding.isTransparent ? std::uint8_t{TransparentQueue} : std::uint8_t{Ogre::RENDER_QUEUE_MAIN});
	setVisibilityFlags(VisibilityFlags());
	outlinePass.reset();
	if (const Outline *outline = FindOutline(renderer);
		outline && Ogre::MaterialManager::getSingleton().getByName("SkinnedOutline"))
	{
		outlinePass = std::make_unique<OutlinePass>(*this);
		outlinePass->setCustomParameter(2, {outline->color.r, outline->color.g, outline->color.b, outline->color.a});
		outlinePass->setCustomParameter(3, Ogre::Vector4(outline->width * 0.6f));
	}
	SetVisible(true);
	SyncTransform();
}

void SkinnedProxy::SelectLod(const Vector3 &cameraPosition)
{
	const float distance = Distance(renderer.Position(), cameraPosition) / (extraScale * object.Scale().y);
	lod = distance < 7.0f ? 0 : distance < 18.0f ? 1 : 2;
	setCastShadows(renderer.CastsShadows() && distance < 25.0f);
	if (!renderer.IsDestroyed()) // otherwise equipment no longer knows the skeleton that it follows
		palette = renderer.SkinningMatrices();
}

void SkinnedProxy::getRenderOperation(Ogre::RenderOperation &operation)
{
	// Shadow passes use the next coarser LOD.
	const bool isShadow = view.Scene()._getCurrentRenderStage() == Ogre::SceneManager::IRS_RENDER_TO_TEXTURE;
	operation = operations[isShadow ? std::min(lod + 1, 2) : lod];
}

void SkinnedProxy::_updateCustomGpuParameter(const Ogre::GpuProgramParameters::AutoConstantEntry &constant,
											 Ogre::GpuProgramParameters *parameters) const
{
	if (constant.data > 1)
		return SimpleRenderable::_updateCustomGpuParameter(constant, parameters);
	if (constant.data == 1)
		return parameters->_writeRawConstants(constant.physicalIndex, &appearance.dyes[0].x,
											  appearance.dyes.size() * 4);
	const Ogre::Affine3 &world = node->_getFullTransform();
	std::array<float, MaxJoints * 12> rows;
	for (std::size_t i = 0; i < palette.size(); ++i)
		for (int row = 0; row < 3; ++row)
			for (int column = 0; column < 4; ++column)
			{
				float sum = column == 3 ? world[row][3] : 0.0f;
				for (int k = 0; k < 3; ++k)
					sum += world[row][k] * palette[i][column][k];
				rows[i * 12 + row * 4 + column] = sum;
			}
	parameters->_writeRawConstants(constant.physicalIndex, rows.data(), palette.size() * 12);
}

void SkinnedProxy::_updateRenderQueue(Ogre::RenderQueue *queue)
{
	if (palette.empty() || !operations[0].indexData || operations[0].indexData->indexCount == 0)
		return;
	SimpleRenderable::_updateRenderQueue(queue);
	if (outlinePass && view.Scene()._getCurrentRenderStage() != Ogre::SceneManager::IRS_RENDER_TO_TEXTURE)
		queue->addRenderable(outlinePass.get(), getRenderQueueGroup());
}

Ogre::Real SkinnedProxy::getSquaredViewDepth(const Ogre::Camera *camera) const
{
	return node->getSquaredViewDepth(camera);
}

}
