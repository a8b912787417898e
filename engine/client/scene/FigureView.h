#pragma once

#include <array>

#include "engine/client/scene/Meshes.h"
#include "engine/client/scene/PlacedView.h"
#include "engine/visual/animation/Figure.h"

namespace Talvaro
{

// The shapes that all figures of a kind share. Those who wear the same share the triangles too.
class FigureShapes
{
public:
	static constexpr int Levels = 3; // of detail: near, middle, far

	explicit FigureShapes(const FigureKind &kind);

	// One body with all it wears, drawn in one go.
	Ogre::RenderOperation Dress(const std::vector<std::string> &pieces, int level);

private:
	struct Level
	{
		UploadedMesh mesh; // the corners of all pieces
		std::map<std::string, std::vector<std::uint32_t>> triangles;
		std::map<std::string, std::unique_ptr<Ogre::IndexData>> dressed;
	};
	std::array<Level, Levels> levels;
};

// One person or animal. The vertex shader moves each corner with its joint.
class FigureView : public PlacedView, public Ogre::SimpleRenderable
{
public:
	FigureView(SceneView &view, Figure &figure);
	~FigureView() override;

	void Update();
	// Far figures move in fewer and longer steps.
	void Advance(float seconds, const Vector3 &eye);

	void getRenderOperation(Ogre::RenderOperation &operation) override;
	void _updateCustomGpuParameter(const Ogre::GpuProgramParameters::AutoConstantEntry &constant,
								   Ogre::GpuProgramParameters *parameters) const override;
	void _updateRenderQueue(Ogre::RenderQueue *queue) override;
	Ogre::Real getBoundingRadius() const override { return 2.0f; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *camera) const override;

private:
	// The same body again, as the line around it.
	struct Edge;

	Figure &figure;
	Appearance appearance;
	std::array<Ogre::RenderOperation, FigureShapes::Levels> shapes;
	std::vector<Matrix4> places;
	std::unique_ptr<Edge> edge;
	int level = 0;
	unsigned turn; // whose turn it is to move, among far ones
	float owed = 0.0f;
};

}
