#pragma once

#include <memory>
#include <span>
#include <vector>

#include <Ogre.h>

#include "engine/visual/shapes/ShapeMesh.h"

namespace Talvaro
{

// A mesh in the GPU's format, which any thread may make.
struct PackedMesh
{
	// Must match the vertex inputs of World.glsl.
	struct Vertex
	{
		glm::vec3 position, normal;
		std::uint8_t color[4]; // alpha is the emission
		glm::vec3 uv0;         // static: sway, fade; skinned: gradient position, joint, dye
	};

	PackedMesh() = default;
	explicit PackedMesh(const IndexedMesh &shape, bool isSkinned = false);

	std::vector<Vertex> vertices;
	std::vector<std::uint32_t> indices; // three per triangle, in the shape's order
	Ogre::AxisAlignedBox bounds;
};

// A GPU vertex buffer with its CPU-side indices. Identical vertices are welded.
struct UploadedMesh
{
	std::unique_ptr<Ogre::VertexData> vertices;
	std::vector<std::uint32_t> indices; // three per triangle, in the shape's order
	Ogre::AxisAlignedBox bounds;
};

// `isSkinned` includes each vertex's joint and dye.
UploadedMesh UploadVertices(const ShapeMesh &shape, bool isSkinned = false);
std::unique_ptr<Ogre::IndexData> UploadIndices(std::span<const std::uint32_t> indices, std::size_t vertexCount);

// Creates a static Ogre mesh.
Ogre::MeshPtr MakeMesh(const ShapeMesh &shape);

// Creates a static Ogre mesh over several frames, as copying a large one at once would stall a frame.
class GradualMeshUpload
{
public:
	explicit GradualMeshUpload(PackedMesh value) : packed(std::move(value)) {} // on any thread

	bool IsEmpty() const { return packed.indices.empty(); }
	std::size_t Bytes() const { return packed.vertices.size() * sizeof(PackedMesh::Vertex); }
	// Copies up to `budget` bytes of the vertices, and takes them off it. Returns true once the GPU has them all.
	bool Continue(std::size_t &budget);
	Ogre::MeshPtr Finish();

private:
	PackedMesh packed;
	std::unique_ptr<Ogre::VertexData> vertices;
	std::size_t copiedBytes = 0;
};
}
