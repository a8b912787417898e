#pragma once

#include <memory>
#include <span>
#include <vector>

#include <Ogre.h>

#include "engine/visual/shapes/ShapeMesh.h"

namespace Talvaro
{

// Corners and triangles on the graphics card. Corners that are the same in everything are kept once.
struct UploadedMesh
{
	std::unique_ptr<Ogre::VertexData> corners;
	std::vector<std::uint32_t> order; // three corners a triangle, in the order of the shape
	Ogre::AxisAlignedBox box;
};

// `isFigure` keeps joint and dye of each corner.
UploadedMesh UploadCorners(const ShapeMesh &shape, bool isFigure = false);
std::unique_ptr<Ogre::IndexData> UploadTriangles(std::span<const std::uint32_t> order, std::size_t cornerCount);

// A mesh of the renderer's own.
Ogre::MeshPtr MakeMesh(const ShapeMesh &shape);

}
