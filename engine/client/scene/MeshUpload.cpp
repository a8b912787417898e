/*
 * Converts shapes to GPU vertex and index buffers. PackedMesh turns welded vertices into the
 * 40-byte layout in plain memory; UploadVertices copies these in one go, while GradualMeshUpload
 * copies them in budgeted parts and wraps the result in an Ogre mesh. MakeMesh runs that gradual
 * path to its end within one call. On both paths the indices stay in CPU memory until
 * UploadIndices has chosen their width.
 */
#include "engine/client/scene/MeshUpload.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/client/window/Graphics.h"

namespace Talvaro
{

namespace
{

using Vertex = PackedMesh::Vertex;
// MakeVertices writes the offsets 0, 12, 24 and 28 by hand, and the last 12 bytes end at 40. A new
// or resized field has to change both places.
static_assert(sizeof(Vertex) == 40);

std::uint8_t ToByte(float value)
{
	// Rounds to the nearest step, so 0.5 becomes 127.5 and then 128. Clamping comes first, as the
	// cast would wrap values outside 0 to 255.
	return static_cast<std::uint8_t>(std::lround(Clamp01(value) * 255.0f));
}

// Their contents are undefined.
std::unique_ptr<Ogre::VertexData> MakeVertices(std::size_t count)
{
	using namespace Ogre;
	auto data = std::make_unique<VertexData>();
	VertexDeclaration &layout = *data->vertexDeclaration;
	layout.addElement(0, 0, VET_FLOAT3, VES_POSITION);
	layout.addElement(0, 12, VET_FLOAT3, VES_NORMAL);
	layout.addElement(0, 24, VET_UBYTE4_NORM, VES_DIFFUSE);
	layout.addElement(0, 28, VET_FLOAT3, VES_TEXTURE_COORDINATES, 0);
	data->vertexCount = count;
	// An empty mesh has a layout but no buffer, so getBuffer(0) may be called only when there are
	// vertices.
	if (count > 0)
		data->vertexBufferBinding->setBinding(
			0, HardwareBufferManager::getSingleton().createVertexBuffer(sizeof(Vertex), count, HBU_GPU_ONLY));
	return data;
}

std::unique_ptr<Ogre::VertexData> Upload(std::span<const Vertex> vertices)
{
	auto data = MakeVertices(vertices.size());
	if (!vertices.empty())
		data->vertexBufferBinding->getBuffer(0)->writeData(0, vertices.size_bytes(), vertices.data());
	return data;
}
}

PackedMesh::PackedMesh(const IndexedMesh &shape, bool isSkinned) : indices(shape.indices)
{
	vertices.reserve(shape.vertices.size());
	for (const ShapeVertex &c : shape.vertices)
	{
		vertices.push_back({c.position,
							c.normal,
							{ToByte(c.color.x), ToByte(c.color.y), ToByte(c.color.z), ToByte(c.emission)},
							isSkinned ? glm::vec3(c.up, c.joint, c.dye) : glm::vec3(c.sway, c.fade)});
		// The box starts out null and stays so for an empty shape, which Finish has to handle.
		bounds.merge(ToOgre(c.position));
	}
}

UploadedMesh UploadVertices(const ShapeMesh &shape, bool isSkinned)
{
	PackedMesh packed(IndexedMesh::Weld(shape), isSkinned);
	return {Upload(packed.vertices), std::move(packed.indices), packed.bounds};
}

std::unique_ptr<Ogre::IndexData> UploadIndices(std::span<const std::uint32_t> indices, std::size_t vertexCount)
{
	using namespace Ogre;
	auto data = std::make_unique<IndexData>();
	data->indexCount = indices.size();
	if (indices.empty())
		return data;
	// Below 65536 vertices the highest index is at most 65534, which fits in 16 bits and halves
	// the buffer.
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
	return GradualMeshUpload(PackedMesh(IndexedMesh::Weld(shape))).Finish();
}

// Resumes at copiedBytes. A part may end inside a vertex: a budget of 100 bytes copies two and a
// half of them, and the next call goes on from there. An empty mesh returns true at once.
bool GradualMeshUpload::Continue(std::size_t &budget)
{
	const std::span all = std::as_bytes(std::span(packed.vertices));
	if (!vertices)
		vertices = MakeVertices(packed.vertices.size());
	if (copiedBytes < all.size() && budget > 0)
	{
		const auto part = all.subspan(copiedBytes, std::min(budget, all.size() - copiedBytes));
		vertices->vertexBufferBinding->getBuffer(0)->writeData(copiedBytes, part.size(), part.data());
		copiedBytes += part.size();
		budget -= part.size();
	}
	return copiedBytes == all.size();
}

// Call this once, as it gives the vertex buffer away to the mesh. Whatever earlier calls of
// Continue left over is copied here, regardless of any budget.
Ogre::MeshPtr GradualMeshUpload::Finish()
{
	std::size_t unlimited = std::numeric_limits<std::size_t>::max();
	Continue(unlimited);
	static int count = 0; // Ogre requires unique resource names
	const Ogre::MeshPtr mesh =
		Ogre::MeshManager::getSingleton().createManual("Shape" + std::to_string(++count), Ogre::RGN_DEFAULT);
	Ogre::SubMesh *subMesh = mesh->createSubMesh();
	subMesh->useSharedVertices = false;
	subMesh->vertexData = vertices.release();
	// createSubMesh has already allocated index data, which would leak if the pointer were just
	// overwritten.
	OGRE_DELETE subMesh->indexData;
	subMesh->indexData = UploadIndices(packed.indices, packed.vertices.size()).release();
	// A null box has no extents to take a radius from, so an empty mesh gets a box of zero size at
	// the origin.
	const Ogre::AxisAlignedBox bounds =
		packed.bounds.isNull() ? Ogre::AxisAlignedBox(Ogre::Vector3::ZERO, Ogre::Vector3::ZERO) : packed.bounds;
	mesh->_setBounds(bounds);
	mesh->_setBoundingSphereRadius(Ogre::Math::boundingRadiusFromAABB(bounds));
	mesh->load();
	return mesh;
}

}
