#include "engine/client/scene/MeshUpload.h"

#include <cstring>
#include <string_view>
#include <unordered_map>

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
	float uv0[3];          // static: sway; skinned: gradient position, joint, dye
};
static_assert(sizeof(Vertex) == 40);

std::uint8_t ToByte(float value)
{
	return static_cast<std::uint8_t>(std::lround(Clamp01(value) * 255.0f));
}

}

UploadedMesh UploadVertices(const ShapeMesh &shape, bool isSkinned)
{
	using namespace Ogre;
	UploadedMesh mesh;
	std::vector<Vertex> vertices;
	std::unordered_map<std::string_view, std::uint32_t> indexByVertex;
	vertices.reserve(shape.vertices.size()); // the map's keys point into this vector
	mesh.indices.reserve(shape.vertices.size());
	for (const ShapeVertex &c : shape.vertices)
	{
		Vertex vertex{
			c.position, c.normal, {ToByte(c.color.x), ToByte(c.color.y), ToByte(c.color.z), ToByte(c.emission)}, {}};
		vertex.uv0[0] = isSkinned ? c.up : c.sway;
		vertex.uv0[1] = isSkinned ? static_cast<float>(c.joint) : 0.0f;
		vertex.uv0[2] = isSkinned ? static_cast<float>(c.dye) : 0.0f;
		vertices.push_back(vertex);
		const std::string_view key(reinterpret_cast<const char *>(&vertices.back()), sizeof(Vertex));
		const auto [entry, isNew] = indexByVertex.try_emplace(key, vertices.size() - 1);
		if (!isNew)
			vertices.pop_back();
		mesh.indices.push_back(entry->second);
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
	static int count = 0; // Ogre requires unique resource names
	const Ogre::MeshPtr mesh =
		Ogre::MeshManager::getSingleton().createManual("Shape" + std::to_string(++count), Ogre::RGN_DEFAULT);
	UploadedMesh uploaded = UploadVertices(shape);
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
