#include "engine/client/scene/FigureView.h"

#include "engine/client/scene/SceneView.h"
#include "engine/client/window/Graphics.h"
#include "engine/visual/scene/Outline.h"

namespace Talvaro
{

FigureShapes::FigureShapes(const FigureKind &kind)
{
	for (int plain = 0; plain < Levels; ++plain)
	{
		Level &level = levels[plain];
		ShapeMaker maker(&kind.GetSkeleton(), plain);
		ShapeMesh all;
		std::vector<std::pair<std::string, std::size_t>> ends;
		for (const Shape *piece : kind.pieces)
			if (piece)
			{
				all.Add(maker.Make(*piece), Zero, NoRotation, One);
				ends.emplace_back(piece->Name(), all.corners.size());
			}
		level.mesh = UploadCorners(all, true);
		auto from = level.mesh.order.begin();
		for (const auto &[piece, end] : ends)
		{
			level.triangles[piece].assign(from, level.mesh.order.begin() + static_cast<std::ptrdiff_t>(end));
			from = level.mesh.order.begin() + static_cast<std::ptrdiff_t>(end);
		}
		level.mesh.order.clear();
	}
}

Ogre::RenderOperation FigureShapes::Dress(const std::vector<std::string> &pieces, int which)
{
	Level &level = levels[which];
	std::string outfit;
	for (const std::string &piece : pieces)
		outfit += piece + " ";
	std::unique_ptr<Ogre::IndexData> &indexes = level.dressed[outfit];
	if (!indexes)
	{
		std::vector<std::uint32_t> order;
		for (const std::string &piece : pieces)
			if (const auto found = level.triangles.find(piece); found != level.triangles.end())
				order.insert(order.end(), found->second.begin(), found->second.end());
		indexes = UploadTriangles(order, level.mesh.corners->vertexCount);
	}
	Ogre::RenderOperation operation;
	operation.operationType = Ogre::RenderOperation::OT_TRIANGLE_LIST;
	operation.vertexData = level.mesh.corners.get();
	operation.indexData = indexes.get();
	operation.useIndexes = true;
	return operation;
}

struct FigureView::Edge : Ogre::Renderable
{
	FigureView &of;
	Ogre::MaterialPtr material = Ogre::MaterialManager::getSingleton().getByName("FigureOutline");

	explicit Edge(FigureView &of) : of(of) {}
	const Ogre::MaterialPtr &getMaterial() const override { return material; }
	void getRenderOperation(Ogre::RenderOperation &operation) override { of.getRenderOperation(operation); }
	void getWorldTransforms(Ogre::Matrix4 *matrix) const override { *matrix = Ogre::Matrix4::IDENTITY; }
	Ogre::Real getSquaredViewDepth(const Ogre::Camera *camera) const override { return of.getSquaredViewDepth(camera); }
	const Ogre::LightList &getLights() const override { return of.queryLights(); }
	void _updateCustomGpuParameter(const Ogre::GpuProgramParameters::AutoConstantEntry &constant,
								   Ogre::GpuProgramParameters *parameters) const override
	{
		if (constant.data < 2)
			of._updateCustomGpuParameter(constant, parameters);
		else
			Renderable::_updateCustomGpuParameter(constant, parameters);
	}
};

FigureView::FigureView(SceneView &view, Figure &figure)
	: PlacedView(view, figure), figure(figure), turn(static_cast<unsigned>(figure.Identity()))
{
	setBoundingBox({-1.3f, -0.3f, -1.3f, 1.3f, 2.6f, 1.3f});
	node->attachObject(this);
}

FigureView::~FigureView()
{
	view.Forget(*this);
	node->detachObject(this);
}

void FigureView::Update()
{
	if (!figure.kind || !figure.IsRunning())
		return SetShown(false);
	Use(figure.Materials(), figure);
	appearance = figure.Appear();
	size = appearance.height;
	std::vector<std::string> pieces = appearance.pieces;
	pieces.insert(pieces.end(), figure.Holds().begin(), figure.Holds().end());
	FigureShapes &known = view.ShapesOf(figure);
	for (int i = 0; i < FigureShapes::Levels; ++i)
		shapes[i] = known.Dress(pieces, i);

	const Coat coat = CoatOf(figure.Materials().empty() ? nullptr : figure.Materials().front(), figure, "Figure");
	setVisible(coat.material != nullptr);
	if (coat.material)
		setMaterial(coat.material);
	setCustomParameter(2, coat.tint);
	setRenderQueueGroup(coat.isClear ? std::uint8_t{DrawClearThings} : std::uint8_t{Ogre::RENDER_QUEUE_MAIN});
	setVisibilityFlags(VisibilityFlags());
	edge.reset();
	if (const Outline *outline = OutlineAround(figure);
		outline && Ogre::MaterialManager::getSingleton().getByName("FigureOutline"))
	{
		edge = std::make_unique<Edge>(*this);
		edge->setCustomParameter(2, {outline->color.r, outline->color.g, outline->color.b, outline->color.a});
		edge->setCustomParameter(3, Ogre::Vector4(outline->width * 0.6f));
	}
	SetShown(true);
	Follow();
}

void FigureView::Advance(float seconds, const Vector3 &eye)
{
	Performer *performer = figure.GetPerformer();
	if (!performer)
		return;
	const float far = Distance(figure.Position(), eye);
	level = far < 7.0f ? 0 : far < 18.0f ? 1 : 2;
	setCastShadows(figure.CastsShadows() && far < 25.0f);
	owed += seconds;
	const unsigned rest = far < 20.0f ? 1 : far < 40.0f ? 2 : 4; // frames from one move to the next
	if (!places.empty() && ++turn % rest)
		return;
	performer->Advance(figure.moment >= 0.0f ? 0.0f : owed);
	owed = 0.0f;
	const Clip *hands = performer->Above() ? performer->Above() : performer->Whole();
	if (hands && hands->HoldsChange())
		figure.Hold(hands->HoldsAt(performer->Above() ? performer->TimeAbove() : performer->Time()));
	figure.kind->GetSkeleton().Place(performer->Now(), appearance.build, places);
}

void FigureView::getRenderOperation(Ogre::RenderOperation &operation)
{
	// A shadow needs no fingers.
	const bool isShadow = view.Scene()._getCurrentRenderStage() == Ogre::SceneManager::IRS_RENDER_TO_TEXTURE;
	operation = shapes[isShadow ? std::min(level + 1, 2) : level];
}

void FigureView::_updateCustomGpuParameter(const Ogre::GpuProgramParameters::AutoConstantEntry &constant,
										   Ogre::GpuProgramParameters *parameters) const
{
	if (constant.data > 1)
		return SimpleRenderable::_updateCustomGpuParameter(constant, parameters);
	if (constant.data == 1)
		return parameters->_writeRawConstants(constant.physicalIndex, &appearance.dyes[0].x,
											  appearance.dyes.size() * 4);
	const Ogre::Affine3 &world = node->_getFullTransform();
	std::array<float, MaxJoints * 12> rows;
	for (std::size_t i = 0; i < places.size(); ++i)
		for (int row = 0; row < 3; ++row)
			for (int column = 0; column < 4; ++column)
			{
				float sum = column == 3 ? world[row][3] : 0.0f;
				for (int k = 0; k < 3; ++k)
					sum += world[row][k] * places[i][column][k];
				rows[i * 12 + row * 4 + column] = sum;
			}
	parameters->_writeRawConstants(constant.physicalIndex, rows.data(), places.size() * 12);
}

void FigureView::_updateRenderQueue(Ogre::RenderQueue *queue)
{
	if (places.empty() || !shapes[0].indexData || shapes[0].indexData->indexCount == 0)
		return;
	SimpleRenderable::_updateRenderQueue(queue);
	if (edge && view.Scene()._getCurrentRenderStage() != Ogre::SceneManager::IRS_RENDER_TO_TEXTURE)
		queue->addRenderable(edge.get(), getRenderQueueGroup());
}

Ogre::Real FigureView::getSquaredViewDepth(const Ogre::Camera *camera) const
{
	return node->getSquaredViewDepth(camera);
}

}
