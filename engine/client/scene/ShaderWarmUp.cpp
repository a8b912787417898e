#include "engine/client/scene/ShaderWarmUp.h"

#include <utility>

#include "engine/client/scene/MeshUpload.h"

namespace Talvaro
{

ShaderWarmUp::ShaderWarmUp(Ogre::SceneManager &scene)
{
	// Sky, particles and shadows are drawn from the start on.
	for (const char *name : {"Water", "Skinned", "Foliage", "Solid", "SkinnedTransparent", "SkinnedOutline", "Outline",
							 "SolidTransparent", "GlowTransparent", "Glow"})
		if (const auto material = Ogre::MaterialManager::getSingleton().getByName(name))
			techniques.insert(techniques.end(), material->getSupportedTechniques().begin(),
							  material->getSupportedTechniques().end());
	UploadedMesh mesh = UploadVertices({std::vector<ShapeVertex>(3)});
	vertices = std::move(mesh.vertices);
	indices = UploadIndices(mesh.indices, vertices->vertexCount);
	mRenderOp.vertexData = vertices.get();
	mRenderOp.indexData = indices.get();
	mRenderOp.useIndexes = true;
	mRenderOp.operationType = Ogre::RenderOperation::OT_TRIANGLE_LIST;
	setBoundingBox(Ogre::AxisAlignedBox::BOX_INFINITE);
	setCastShadows(false);
	scene.getRootSceneNode()->attachObject(this);
}

ShaderWarmUp::~ShaderWarmUp()
{
	detachFromParent();
}

void ShaderWarmUp::Update()
{
	if (std::exchange(isDrawn, false))
		techniques.pop_back();
	if (techniques.empty() && isAttached())
		detachFromParent();
}

void ShaderWarmUp::_updateRenderQueue(Ogre::RenderQueue *queue)
{
	isDrawn = true;
	SimpleRenderable::_updateRenderQueue(queue);
}

}
