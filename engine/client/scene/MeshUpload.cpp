#include "engine/client/scene/MeshUpload.h"

#include <cmath>

#include "engine/client/window/Graphics.h"

namespace Talvaro
{

namespace
{

// Must match the vertex inputs of World.glsl.
struct Vertex
{
	glm::vec3 position, normal;
	std::uint8_t color[4]; // alpha is the emission
	glm::vec3 uv0;         // static: sway, fade; skinned: gradient position, joint, dye
};
static_assert(sizeof(Vertex) == 40);

std::uint8_t ToByte(float value)
{
	return static_cast<std::uint8_t>(std::lround(Clamp01(value) * 255.0f));
}

UploadedMesh Upload(const IndexedMesh &shape, bool isSkinned)
{
	using namespace Ogre;
	UploadedMesh mesh;
	mesh.indices = shape.indices;
	std::vector<Vertex> vertices;
	vertices.reserve(shape.vertices.size());
	for (const ShapeVertex &c : shape.vertices)
	{
		vertices.push_back({c.position,
							c.normal,
							{ToByte(c.color.x), ToByte(c.color.y), ToByte(c.color.z), ToByte(c.emission)},
							isSkinned ? glm::vec3(c.up, c.joint, c.dye) : glm::vec3(c.sway, c.fade)});
		mesh.bounds.merge(ToOgre(c.position));
	}

	mesh.vertices = std::make_unique<VertexData>();
	VertexDeclaration &layout = *mesh.vertices->vertexDeclaration;
	layout.addElement(0, 0, VET_FLOAT3, VES_POSITION);
	layout.addElement(0, 12, VET_FLOAT3, VES_NORMAL);
	layout.addElement(0, 24, VET_UBYTE4_NORM, VES_DIFFUSE);
	layout.addElement(0, 28, VET_FLOAT3, VES_TEXTURE_COORDINATES, 0);
	mesh.vertices->vertexCount = vertices.size();
	if (vertices.empty())
		return mesh;
	const auto buffer =
		HardwareBufferManager::getSingleton().createVertexBuffer(sizeof(Vertex), vertices.size(), HBU_GPU_ONLY);
	buffer->writeData(0, buffer->getSizeInBytes(), vertices.data());
	mesh.vertices->vertexBufferBinding->setBinding(0, buffer);
	return mesh;
}

}

UploadedMesh UploadVertices(const ShapeMesh &shape, bool isSkinned)
{
	return Upload(IndexedMesh::Weld(shape), isSkinned);
}

std::unique_ptr<Ogre::IndexData> UploadIndices(std::span<const std::uint32_t> indices, std::size_t vertexCount)
{
	using namespace Ogre;
	auto data = std::make_unique<IndexData>();
	data->indexCount = indices.size();
	if (indices.empty())
		return data;
	const bool is16Bit = vertexCount < 65536;
	data->indexBuffer = HardwareBufferManager::getSingleton().createIndexBuffer(
		is16Bit ? HardwareIndexBuffer::IT_16BIT : HardwareIndexBuffer::IT_32BIT, indices.size(), HBU_GPU_ONLY);
	if (is16Bit)
	{
		const std::vector<std::uint16_t> narrow(indices.begin(), indices.end());
		data->indexBuffer->writeData(0, narrow.size() * 2, narrow.data());
	}
	else
		data->indexBuffer->writeData(0, indices.size_bytes(), indices.data());
	return data;
}

Ogre::MeshPtr MakeMesh(const ShapeMesh &shape)
{
	return MakeMesh(IndexedMesh::Weld(shape));
}

Ogre::MeshPtr MakeMesh(const IndexedMesh &shape)
{
	static int count = 0; // Ogre requires unique resource names
	const Ogre::MeshPtr mesh =
		Ogre::MeshManager::getSingleton().createManual("Shape" + std::to_string(++count), Ogre::RGN_DEFAULT);
	UploadedMesh uploaded = Upload(shape, false);
	Ogre::SubMesh *subMesh = mesh->createSubMesh();
	subMesh->useSharedVertices = false;
	subMesh->vertexData = uploaded.vertices.release();
	OGRE_DELETE subMesh->indexData;
	subMesh->indexData = UploadIndices(uploaded.indices, subMesh->vertexData->vertexCount).release();
	if (uploaded.bounds.isNull())
		uploaded.bounds.setExtents(Ogre::Vector3::ZERO, Ogre::Vector3::ZERO);
	mesh->_setBounds(uploaded.bounds);
	mesh->_setBoundingSphereRadius(Ogre::Math::boundingRadiusFromAABB(uploaded.bounds));
	mesh->load();
	return mesh;
}

}
