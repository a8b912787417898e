/*
 * Builds Ogre meshes from shapes in a single step. UploadCorners packs each corner into 40 bytes,
 * keeps equal ones once and records the order in which triangles refer to them; UploadTriangles
 * turns that order into an index buffer. MakeMesh joins the two into a mesh that owns both
 * buffers.
 */
#include "engine/client/scene/Meshes.h"

#include <cstring>
#include <string_view>
#include <unordered_map>

#include "engine/client/window/Graphics.h"

namespace Talvaro
{

namespace
{

// As World.glsl reads it.
struct Corner
{
	glm::vec3 position, normal;
	std::uint8_t colour[4]; // the last one is the glow
	float more[3];          // sway; or height within the dye, joint and dye
};
// The struct must have no padding: the offsets of the vertex layout rely on it, and so does the
// comparison of corners by their raw bytes.
static_assert(sizeof(Corner) == 40);

std::uint8_t ToByte(float value)
{
	return static_cast<std::uint8_t>(std::lround(Clamp01(value) * 255.0f));
}

}

// Finds duplicates by hashing the bytes of each packed corner, so two corners merge only if every
// field matches bit for bit after colours are rounded. A quad of two triangles with 4 distinct
// corners yields 4 corners and an order such as 0, 1, 2, 2, 1, 3.
UploadedMesh UploadCorners(const ShapeMesh &shape, bool isFigure)
{
	using namespace Ogre;
	UploadedMesh mesh;
	std::vector<Corner> corners;
	std::unordered_map<std::string_view, std::uint32_t> known;
	// At most one corner is added per source corner, so the vector never outgrows this and never
	// moves its contents.
	corners.reserve(shape.corners.size()); // the keys point into it
	mesh.order.reserve(shape.corners.size());
	for (const ShapeCorner &c : shape.corners)
	{
		Corner corner{
			c.position, c.normal, {ToByte(c.colour.x), ToByte(c.colour.y), ToByte(c.colour.z), ToByte(c.glow)}, {}};
		corner.more[0] = isFigure ? c.up : c.sway;
		corner.more[1] = isFigure ? static_cast<float>(c.joint) : 0.0f;
		corner.more[2] = isFigure ? static_cast<float>(c.dye) : 0.0f;
		corners.push_back(corner);
		const std::string_view key(reinterpret_cast<const char *>(&corners.back()), sizeof(Corner));
		// The corner is appended first so that the key can point at its final place. If the key is
		// known, the map keeps the older key and index, and the new corner is dropped again.
		const auto [at, isNew] = known.try_emplace(key, corners.size() - 1);
		if (!isNew)
			corners.pop_back();
		mesh.order.push_back(at->second);
		mesh.box.merge(ToOgre(c.position));
	}

	mesh.corners = std::make_unique<VertexData>();
	VertexDeclaration &form = *mesh.corners->vertexDeclaration;
	form.addElement(0, 0, VET_FLOAT3, VES_POSITION);
	form.addElement(0, 12, VET_FLOAT3, VES_NORMAL);
	form.addElement(0, 24, VET_UBYTE4_NORM, VES_DIFFUSE);
	form.addElement(0, 28, VET_FLOAT3, VES_TEXTURE_COORDINATES, 0);
	mesh.corners->vertexCount = corners.size();
	// An empty shape returns with a layout but without a buffer, and its box is still null.
	if (corners.empty())
		return mesh;
	const auto buffer =
		HardwareBufferManager::getSingleton().createVertexBuffer(sizeof(Corner), corners.size(), HBU_GPU_ONLY);
	buffer->writeData(0, buffer->getSizeInBytes(), corners.data());
	mesh.corners->vertexBufferBinding->setBinding(0, buffer);
	return mesh;
}

std::unique_ptr<Ogre::IndexData> UploadTriangles(std::span<const std::uint32_t> order, std::size_t cornerCount)
{
	using namespace Ogre;
	auto data = std::make_unique<IndexData>();
	data->indexCount = order.size();
	if (order.empty())
		return data;
	// At most 65535 corners means a highest index of 65534, which 16 bits can hold; one corner
	// more switches to 32 bits.
	const bool isSmall = cornerCount < 65536;
	data->indexBuffer = HardwareBufferManager::getSingleton().createIndexBuffer(
		isSmall ? HardwareIndexBuffer::IT_16BIT : HardwareIndexBuffer::IT_32BIT, order.size(), HBU_GPU_ONLY);
	if (isSmall)
	{
		const std::vector<std::uint16_t> narrow(order.begin(), order.end());
		data->indexBuffer->writeData(0, narrow.size() * 2, narrow.data());
	}
	else
		data->indexBuffer->writeData(0, order.size_bytes(), order.data());
	return data;
}

Ogre::MeshPtr MakeMesh(const ShapeMesh &shape)
{
	static int count = 0; // names must differ within the process
	const Ogre::MeshPtr mesh =
		Ogre::MeshManager::getSingleton().createManual("Shape" + std::to_string(++count), Ogre::RGN_DEFAULT);
	UploadedMesh uploaded = UploadCorners(shape);
	Ogre::SubMesh *part = mesh->createSubMesh();
	part->useSharedVertices = false;
	part->vertexData = uploaded.corners.release();
	// The new sub-mesh comes with index data of its own, which has to be freed before the pointer
	// is replaced.
	OGRE_DELETE part->indexData;
	// The count is read through the sub-mesh because release() has just emptied uploaded.corners.
	part->indexData = UploadTriangles(uploaded.order, part->vertexData->vertexCount).release();
	if (uploaded.box.isNull())
		uploaded.box.setExtents(Ogre::Vector3::ZERO, Ogre::Vector3::ZERO);
	mesh->_setBounds(uploaded.box);
	mesh->_setBoundingSphereRadius(Ogre::Math::boundingRadiusFromAABB(uploaded.box));
	mesh->load();
	return mesh;
}

}
