// Rendering overhead compared with using Ogre directly, without the driver's work. Starts Xvfb if there is no display.

#include <Ogre.h>

#include "benches/BenchReport.h"
#include "engine/client/scene/MeshUpload.h"
#include "engine/client/scene/SceneView.h"
#include "engine/client/ui/ScreenPainter.h"
#include "engine/client/window/GameWindow.h"
#include "engine/client/window/Graphics.h"
#include "engine/core/object/Describe.h"
#include "engine/ui/RegisterWidgets.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"
#include "engine/ui/text/Text.h"
#include "engine/ui/widgets/Image.h"
#include "engine/visual/RegisterVisual.h"
#include "engine/visual/scene/Camera.h"
#include "engine/visual/scene/Light.h"
#include "engine/visual/scene/Screen.h"
#include "engine/visual/shapes/ShapeRenderer.h"
#include "tests/support/TestPeer.h"

using namespace Talvaro;

namespace
{

constexpr int objectCount = 2000, widgetCount = 1000;

// Members are built in the order they are declared and destroyed in reverse. That order matters:
// graphics needs the window's handle, view needs graphics, and painter needs both, while the peer
// outlives them all.
struct Bench
{
	TestPeer peer{
		{{"Post.json", R"({"class": "Shape", "parts": [{"box": [0.3, 1, 0.3], "paint": ["#805030", "#C0A070"]}]})"}}};
	GameWindow window{*peer, "Bench", 1280, 720, false};
	Graphics graphics{window.Handle(), 1280, 720, 0, ContentFiles::DefaultFolder() + "/look/shaders"};
	SceneView view{*peer, graphics};
	ScreenPainter painter{*peer, graphics, &view, 1.0f};

	void Frame()
	{
		peer.Frame();
		view.Update(0.016f);
		graphics.Draw();
	}

	// Alternates between the two and returns the median ratio of their times on this thread. Switching is not timed.
	template <class A, class B> double Compare(A &&work, B &&baseline)
	{
		// Each of the 15 ratios comes from two neighbouring measurements, so a slow drift in the
		// machine's speed affects both sides alike and mostly cancels out.
		std::vector<double> ratios;
		for (int i = 0; i < 15; ++i)
		{
			// The call with true does the switch and one complete run, both untimed. The timed
			// calls with false therefore start from a scene that has already been drawn in its new
			// state.
			work(true);
			const double time = MeasureThreadCpu([&] { work(false); }, 3);
			baseline(true);
			ratios.push_back(time / MeasureThreadCpu([&] { baseline(false); }, 3));
		}
		return Median(std::move(ratios));
	}
};

Vector3 PositionOf(int i)
{
	// Rows of 50, one unit apart: 0 gives (-25, 0, 5) and 1999 gives (24, 0, 44). Both sides place
	// their posts through this function, so they draw the same layout.
	return {static_cast<float>(i % 50) - 25.0f, 0.0f, static_cast<float>(i / 50) + 5.0f};
}

void BenchObjects(BenchReport &report, Bench &bench)
{
	SceneObject &camera = SceneObject::Make(*bench.peer, "Eye");
	camera.Add<Camera>();
	camera.SetPositionAndRotation({0.0f, 12.0f, -12.0f}, FromEuler({25.0f, 0.0f, 0.0f}));
	SceneObject::Make(*bench.peer, "Sun").Add<Light>();
	// The common parent lets a single SetActive call show or hide all the posts, and gives access
	// to them by index.
	SceneObject &all = SceneObject::Make(*bench.peer, "All");
	Shape *post = bench.peer->content.Find<Shape>("Post");
	for (int i = 0; i < objectCount; ++i)
	{
		SceneObject &object = SceneObject::Make(*bench.peer, "Thing", &all);
		object.SetPosition(PositionOf(i));
		object.Add<ShapeRenderer>().SetShape(post);
	}
	bench.Frame();

	// The same posts, created directly in Ogre.
	Ogre::SceneManager &scene = bench.graphics.Scene();
	// The node starts without a parent, so the bare posts stay out of the picture until the
	// baseline attaches it.
	Ogre::SceneNode *bare = scene.createSceneNode();
	const Ogre::MeshPtr mesh = MakeMesh(post->Mesh());
	for (int i = 0; i < objectCount; ++i)
	{
		Ogre::Entity *entity = scene.createEntity(mesh);
		entity->setMaterialName("Solid");
		entity->getSubEntity(0)->setCustomParameter(2, Ogre::Vector4(1.0f));
		bare->createChildSceneNode(ToOgre(PositionOf(i)))->attachObject(entity);
	}
	// A quarter of them moves in every frame.
	float lift = 0.0f;
	// Both sides share lift, which grows by 0.01 per call and returns to 0 once it has passed 0.5.
	// Each call thus sets positions that differ from those of the call before, and no move is a
	// repetition. Steps of 4 over 2,000 objects move 500.
	const auto moveSome = [&](auto setPosition)
	{
		lift = lift > 0.5f ? 0.0f : lift + 0.01f;
		for (int i = 0; i < objectCount; i += 4)
			setPosition(i, PositionOf(i) + Up * lift);
	};
	const double ratio = bench.Compare(
		[&](bool isSwitch)
		{
			if (isSwitch)
			{
				// On the very first switch the node has no parent yet. Removing it only detaches
				// it, so the entities remain for the next baseline run.
				if (bare->getParent())
					scene.getRootSceneNode()->removeChild(bare);
				all.SetActive(true);
			}
			moveSome([&](int i, Vector3 position) { all.Child(i)->SetPosition(position); });
			bench.Frame();
		},
		[&](bool isSwitch)
		{
			if (isSwitch)
			{
				// The baseline itself only draws and never updates the view. One full frame has to
				// run here so that the view takes notice of the deactivated posts before the bare
				// ones are attached.
				all.SetActive(false);
				bench.Frame();
				scene.getRootSceneNode()->addChild(bare);
			}
			// The children are in the order of their creation, so index i is the post made for
			// PositionOf(i).
			moveSome([&](int i, Vector3 position)
					 { bare->getChildren()[static_cast<std::size_t>(i)]->setPosition(ToOgre(position)); });
			bench.graphics.Draw();
		});
	report.Add("2,000 objects, 500 moving, vs. plain Ogre", ratio, 1.3);
	// Compare ends with the baseline, so the node is certain to be attached here.
	scene.getRootSceneNode()->removeChild(bare);
	all.Destroy();
	camera.Destroy();
	// Lets the view process the destroyed objects, because BenchWidgets goes on with the same
	// Bench.
	bench.Frame();
}

// Quads on the screen, written straight into a vertex buffer.
class BareQuads
{
public:
	explicit BareQuads(Ogre::SceneManager &scene)
	{
		using namespace Ogre;
		const MeshPtr mesh = MeshManager::getSingleton().createManual("Quads", RGN_DEFAULT);
		SubMesh &part = *mesh->createSubMesh();
		part.useSharedVertices = false;
		part.vertexData = new VertexData();
		part.vertexData->vertexCount = maxQuads * 4;
		VertexDeclaration &layout = *part.vertexData->vertexDeclaration;
		// The offsets must match Vertex: 12 bytes of position, 4 of color, then 8 of texture
		// coordinates, 24 in total.
		layout.addElement(0, 0, VET_FLOAT3, VES_POSITION);
		layout.addElement(0, 12, VET_UBYTE4_NORM, VES_DIFFUSE);
		layout.addElement(0, 16, VET_FLOAT2, VES_TEXTURE_COORDINATES);
		buffer = HardwareBufferManager::getSingleton().createVertexBuffer(sizeof(Vertex), maxQuads * 4, HBU_CPU_TO_GPU);
		part.vertexData->vertexBufferBinding->setBinding(0, buffer);
		// Two triangles for each quad, in the corner order that Add writes. The second quad gets
		// 4, 5, 6 and 4, 6, 7.
		std::vector<std::uint32_t> corners;
		for (std::uint32_t i = 0; i < maxQuads * 4; i += 4)
			corners.insert(corners.end(), {i, i + 1, i + 2, i, i + 2, i + 3});
		// A new SubMesh already owns an IndexData, which would leak if it were just replaced. The
		// submesh owns the new one too; indices only points to it, so that Upload can change the
		// count.
		OGRE_DELETE part.indexData;
		indices = part.indexData = UploadIndices(corners, maxQuads * 4).release();
		// The vertices change after loading and bypass the camera, so infinite bounds keep Ogre
		// from culling the quads.
		mesh->_setBounds(AxisAlignedBox::BOX_INFINITE);
		mesh->load();
		entity = scene.createEntity(mesh);
		entity->setMaterialName("Plain");
		// With identity view and projection, the positions that Add computes are used directly as
		// clip space coordinates.
		entity->getSubEntity(0)->setUseIdentityProjection(true);
		entity->getSubEntity(0)->setUseIdentityView(true);
		scene.getRootSceneNode()->attachObject(entity);
	}

	void Add(Vector2 at, Vector2 size)
	{
		// Converts pixels of the 1280 by 720 window to the range from -1 to 1, with y pointing up.
		// The pixel (8, 8) becomes about (-0.988, 0.978). The corners go around the quad, as the
		// indices expect.
		for (const Vector2 corner : {at, at + Vector2(size.x, 0.0f), at + size, at + Vector2(0.0f, size.y)})
			vertices.push_back({{corner.x / 640.0f - 1.0f, 1.0f - corner.y / 360.0f, 0.0f}, 0xFF334D33, corner});
	}
	// Shows what was added since the last call.
	void Upload()
	{
		// The buffer has a fixed size, so no more than maxQuads may have been added. Four vertices
		// make six indices, and the index count limits drawing to the quads of this call.
		buffer->writeData(0, vertices.size() * sizeof(Vertex), vertices.data(), true);
		indices->indexCount = vertices.size() / 4 * 6;
		vertices.clear();
		entity->setVisible(true);
	}
	void Hide() { entity->setVisible(false); }

private:
	struct Vertex
	{
		Vector3 position;
		std::uint32_t color;
		Vector2 uv;
	};
	// Enough for BenchWidgets, which adds 500 boxes and 2,945 glyphs.
	static constexpr std::uint32_t maxQuads = 4 * widgetCount;

	std::vector<Vertex> vertices;
	Ogre::HardwareVertexBufferSharedPtr buffer;
	Ogre::IndexData *indices = nullptr;
	Ogre::Entity *entity = nullptr;
};

void BenchWidgets(BenchReport &report, Bench &bench)
{
	Ui &ui = bench.peer->Get<Ui>();
	ui.animationsEnabled = false;
	ui.SetPainter(&bench.painter);
	SceneObject &canvas = SceneObject::Make(*bench.peer, "Canvas");
	canvas.Add<Canvas>();
	SceneObject &page = SceneObject::Make(*bench.peer, "Page", &canvas);
	page.Add<Image>().SetBox(BoxVariant::Plain);
	std::vector<Image *> boxes;
	// 25 columns and 40 rows. The last widget starts at (1208, 671) and ends at (1254, 686), still
	// inside the window.
	const auto offsetOf = [](int i) { return Vector2(8.0f + 50.0f * (i % 25), 8.0f + 17.0f * (i / 25)); };
	for (int i = 0; i < widgetCount; ++i)
	{
		SceneObject &object = SceneObject::Make(*bench.peer, "Widget", &page);
		LayoutRect &rect = object.Add<LayoutRect>();
		rect.SetAnchor(Anchor::TopLeft);
		rect.SetOffset(offsetOf(i));
		rect.SetFixedSize({46.0f, 15.0f});
		if (i % 2)
			object.Add<Text>().SetText("Oak " + std::to_string(i));
		else
		{
			boxes.push_back(&object.Add<Image>());
			boxes.back()->SetBox(BoxVariant::Slot);
		}
	}
	bench.Frame();
	bench.Frame();

	// Ogre alone, with a quad for every box and every glyph.
	SceneObject::Make(*bench.peer, "Eye").Add<Camera>();
	BareQuads quads(bench.graphics.Scene());
	const auto paint = [&](bool isSwitch)
	{
		if (isSwitch)
		{
			canvas.SetActive(false);
			bench.Frame();
		}
		// Glyphs are counted without the space: "Oak 7" has 4, "Oak 11" has 5 and "Oak 101" has 6.
		for (int i = 0; i < widgetCount; ++i)
			if (i % 2 == 0)
				quads.Add(offsetOf(i), {46.0f, 15.0f});
			else
				for (int glyph = 0, count = i < 10 ? 4 : i < 100 ? 5 : 6; glyph < count; ++glyph)
					quads.Add(offsetOf(i) + Vector2(7.0f * static_cast<float>(glyph), 0.0f), {7.0f, 12.0f});
		quads.Upload();
		bench.graphics.Draw();
	};
	const auto show = [&](bool isSwitch)
	{
		if (!isSwitch)
			return;
		// Reactivating the canvas causes work of its own, which these two frames finish before the
		// timing starts.
		quads.Hide();
		canvas.SetActive(true);
		bench.Frame();
		bench.Frame();
	};
	const double painted = bench.Compare(
		[&](bool isSwitch)
		{
			show(isSwitch);
			boxes.front()->InvalidatePaint();
			bench.Frame();
		},
		paint);
	report.Add("1,000 widgets, repainted, vs. quads in plain Ogre", painted, 3.0);
	const double moved = bench.Compare(
		[&](bool isSwitch)
		{
			show(isSwitch);
			for (Image *box : boxes)
				box->InvalidateLayout();
			bench.Frame();
		},
		paint);
	report.Add("1,000 widgets, full layout, vs. quads in plain Ogre", moved, 3.0);

	// The last comparison ended with the canvas inactive. Without switching back, the unchanged
	// frames would have no widgets to count.
	show(true);
	const Ui::Stats before = ui.stats;
	for (int i = 0; i < 10; ++i)
		bench.Frame();
	report.Add("widgets laid out or painted in unchanged frames",
			   static_cast<double>(ui.stats.arranged - before.arranged + ui.stats.painted - before.painted), 0.0);
	// The peer owns the Ui and outlives the painter, so the pointer must be cleared before Bench
	// is destroyed.
	ui.SetPainter(nullptr);
}

}

int main(int, char **argv)
{
	EnsureDisplay(argv);
	// Has to be set before Bench creates its graphics, since Mesa reads the variable when its
	// driver starts.
	setenv("GALLIUM_NOOP", "1", 1); // Mesa accepts the draw calls, but neither transforms nor rasterizes
	RegisterVisual();
	RegisterWidgets();
	BenchReport report;
	Bench bench;
	BenchObjects(report, bench);
	BenchWidgets(report, bench);
	return report.Status();
}
