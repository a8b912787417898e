/*
 * Moves particles on the CPU and writes them and all lines as camera-independent quads into one
 * vertex buffer. Update runs the whole frame: it simulates and emits for each active source,
 * appends four vertices per particle or line, attaches or detaches itself depending on whether
 * there is anything to draw, and uploads. The index buffer holds the same pattern for every quad,
 * so it is written only when the buffers grow.
 */
#include "engine/client/scene/ParticleRenderer.h"

#include <cmath>

#include <glm/geometric.hpp>

#include "engine/client/scene/SceneView.h"
#include "engine/visual/scene/Line.h"
#include "engine/visual/scene/ParticleSource.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

// Must match the vertex inputs of World.glsl.
struct ParticleRenderer::Vertex
{
	Vector3 position, axis;
	std::uint8_t color[4];
	float halfWidth, halfHeight, softness, emission;
	float u, v;
};

namespace
{

constexpr std::size_t maxParticles = 2000; // per emitter

void PackColor(std::uint8_t (&bytes)[4], const Color &color, float opacity = 1.0f)
{
	// Only alpha takes the opacity. Adding 0.5 before the cast rounds to the nearest step, so 0.5
	// becomes 128.
	const float values[] = {color.r, color.g, color.b, color.a * opacity};
	for (int i = 0; i < 4; ++i)
		bytes[i] = static_cast<std::uint8_t>(Clamp01(values[i]) * 255.0f + 0.5f);
}

}

ParticleRenderer::ParticleRenderer(SceneView &view) : node(view.Scene().getRootSceneNode()->createChildSceneNode())
{
	using namespace Ogre;
	VertexDeclaration &layout = *vertexData.vertexDeclaration;
	layout.addElement(0, 0, VET_FLOAT3, VES_POSITION);
	layout.addElement(0, 12, VET_FLOAT3, VES_NORMAL);
	layout.addElement(0, 24, VET_UBYTE4_NORM, VES_DIFFUSE);
	layout.addElement(0, 28, VET_FLOAT4, VES_TEXTURE_COORDINATES, 0);
	layout.addElement(0, 44, VET_FLOAT2, VES_TEXTURE_COORDINATES, 1);
	// The fields take 12, 12, 4, 16 and 8 bytes, which gives the offsets above and a total of 52.
	static_assert(sizeof(Vertex) == 52);
	mRenderOp.vertexData = &vertexData;
	mRenderOp.indexData = &indexData;
	mRenderOp.useIndexes = true;
	mRenderOp.operationType = RenderOperation::OT_TRIANGLE_LIST;
	// The batch can reach anywhere in the world, so it must never be culled by its bounds.
	setBoundingBox(AxisAlignedBox::BOX_INFINITE);
	setCastShadows(false);
	setRenderQueueGroup(ParticleQueue);
	if (const auto material = MaterialManager::getSingleton().getByName("Particles"))
		setMaterial(material);
	else
		setVisible(false);
}

ParticleRenderer::~ParticleRenderer()
{
	if (isAttached())
		node->detachObject(this);
}

// Activating a source again keeps its particles and its remainder, whereas deactivating it drops
// its living particles at once.
void ParticleRenderer::SetActive(ParticleSource &source, bool isActive)
{
	if (isActive)
		emitters.try_emplace(&source);
	else
		emitters.erase(&source);
}

void ParticleRenderer::SetActive(Line &line, bool isActive)
{
	if (isActive)
		lines.insert(&line);
	else
		lines.erase(&line);
}

void ParticleRenderer::Update(float seconds)
{
	vertices.clear();
	for (auto &[source, emitter] : emitters)
	{
		Simulate(*source, emitter, seconds);
		AppendQuads(*source, emitter);
	}
	for (const Line *line : lines)
		AppendQuads(*line);
	// True in the two cases that need a change: nothing to draw but attached, or something to draw
	// but detached.
	if (vertices.empty() == isAttached())
	{
		if (isAttached())
			node->detachObject(this);
		else
			node->attachObject(this);
	}
	if (!vertices.empty())
		Upload();
}

void ParticleRenderer::Simulate(ParticleSource &source, Emitter &emitter, float seconds)
{
	const ParticleEffect *effect = source.effect;
	if (!effect)
		return;
	// For a new emitter lastPosition is still zero, so step is then the whole way from the origin.
	// The checks of the cycle below keep that jump away from the particles.
	const Vector3 position = source.Position(), step = position - emitter.lastPosition;
	emitter.lastPosition = position;
	for (Particle &p : emitter.particles)
	{
		p.age += seconds;
		p.velocity.y -= effect->gravity * seconds;
		// The factor stops at 0 so that a long frame can't reverse the motion: a drag of 4 over
		// 0.5 seconds would otherwise give -1.
		p.velocity *= std::max(0.0f, 1.0f - effect->drag * seconds);
		p.position += p.velocity * seconds;
		if (effect->turbulence > 0.0f)
			p.position += Vector3(std::sin(p.age * 2.3f + p.phase), 0.0f, std::cos(p.age * 1.9f + p.phase * 1.7f)) *
						  (effect->turbulence * seconds);
		// The cycle here is still the one of the previous frame; it is renewed further down.
		if (effect->isLocalSpace && emitter.cycle > 0)
			p.position += step;
	}
	// Removal comes before emission to make room below maxParticles, and it keeps the age of the
	// remaining ones below their lifetime, as the fade needs.
	std::erase_if(emitter.particles, [](const Particle &p) { return p.age >= p.lifetime; });

	// A changed cycle means that the source was started anew. The burst comes before the check of
	// IsEmitting, so it also appears for a source that emits nothing continuously.
	const bool hasRestarted = std::exchange(emitter.cycle, source.Cycle()) != source.Cycle();
	if (hasRestarted)
		Emit(source, emitter, effect->burst);
	if (!source.IsEmitting())
		return;
	// The source's own rate wins if positive. At 90 per second and 60 frames per second each frame
	// adds 1.5: the first emits 1 and carries 0.5, the second emits 2.
	emitter.emitRemainder += (source.rate > 0.0f ? source.rate : effect->rate) * seconds;
	const float due = std::floor(emitter.emitRemainder);
	emitter.emitRemainder -= due;
	// Anything due beyond 1000 is lost rather than carried over. After a restart the source may
	// have jumped, so its particles aren't spread along the way.
	Emit(source, emitter, static_cast<int>(std::min(due, 1000.0f)), hasRestarted || effect->isLocalSpace ? Zero : step);
}

void ParticleRenderer::Emit(ParticleSource &source, Emitter &emitter, int count, Vector3 travel)
{
	const ParticleEffect &effect = *source.effect;
	const Renderer *surface = source.surface;
	const auto *shapeRenderer = dynamic_cast<const ShapeRenderer *>(surface);
	const ShapeMesh *mesh = shapeRenderer && shapeRenderer->GetShape() ? &shapeRenderer->GetShape()->Mesh() : nullptr;
	while (count-- > 0 && emitter.particles.size() < maxParticles)
	{
		Vector3 position = source.Position() - travel * random.Value() + random.InSphere() * effect.radius;
		// With a surface, the position is replaced, so the effect's radius and the travel don't
		// matter. Each triangle is equally likely whatever its area, so finely divided parts get
		// more particles.
		if (mesh && !mesh->vertices.empty())
		{
			const int triangle = random.Range(0, static_cast<int>(mesh->vertices.size() / 3)) * 3;
			float a = random.Value(), b = random.Value();
			// Two random weights cover a parallelogram; folding its outer half back keeps the
			// point inside the triangle. 0.8 and 0.7 become 0.2 and 0.3.
			if (a + b > 1.0f)
				a = 1.0f - a, b = 1.0f - b;
			const Vector3 first = mesh->vertices[triangle].position;
			position = shapeRenderer->Self().ToWorld(first + (mesh->vertices[triangle + 1].position - first) * a +
													 (mesh->vertices[triangle + 2].position - first) * b);
		}
		else if (surface) // no static mesh: approximate a body with an ellipsoid
			position =
				surface->Position() + Vector3(0.0f, 1.0f, 0.0f) + random.InSphere() * Vector3(0.35f, 0.9f, 0.35f);
		// Tilts the upward direction by up to the spread, then turns it around the vertical, which
		// gives a cone about the source's own up axis.
		const float tilt = random.Range(0.0f, effect.spread), azimuth = random.Range(0.0f, 360.0f);
		const Vector3 velocity =
			source.Rotation() * (FromEuler({0.0f, azimuth, 0.0f}) * (FromEuler({tilt, 0.0f, 0.0f}) * Up));
		emitter.particles.push_back({position, velocity * random.Range(effect.speed.x, effect.speed.y), 0.0f,
									 random.Range(effect.lifetime.x, effect.lifetime.y), random.Range(0.0f, 6.3f)});
	}
}

void ParticleRenderer::AppendQuads(const ParticleSource &source, const Emitter &emitter)
{
	if (!source.effect)
		return;
	const ParticleEffect &effect = *source.effect;
	for (const Particle &p : emitter.particles)
	{
		const float t = p.age / p.lifetime, size = Lerp(effect.size.x, effect.size.y, t) * 0.5f;
		// Opacity rises to full over the first eighth of the life and falls over the last fifth.
		const float fade = std::min({1.0f, t * 8.0f, (1.0f - t) * 5.0f}); // fade in and out
		Vertex vertex{p.position, Zero, {}, size, size, effect.softness, effect.emission, 0.0f, 0.0f};
		PackColor(vertex.color, Lerp(effect.startColor, effect.endColor, t), fade);
		const Vector3 half = p.velocity * effect.stretch * 0.5f;
		// A particle is stretched only if half its streak is longer than its half size; slower
		// ones stay plain quads.
		const bool isStreak = effect.stretch > 0.0f && Length(half) > size;
		// The order of these corners must fit the index pattern 0, 1, 2, 2, 1, 3 in Upload.
		for (const auto &[u, v] : {std::pair{-1.0f, -1.0f}, {1.0f, -1.0f}, {-1.0f, 1.0f}, {1.0f, 1.0f}})
		{
			Vertex c = vertex;
			c.u = u;
			c.v = v;
			c.halfWidth *= u;
			c.halfHeight *= v;
			// The four corners of a plain quad share one position and differ only in their signed
			// half sizes, so the shader has to spread them. A streak already has its two ends
			// apart.
			if (isStreak)
			{
				c.axis = half;
				c.position += half * v;
			}
			vertices.push_back(c);
		}
	}
}

void ParticleRenderer::AppendQuads(const Line &line)
{
	const Vector3 axis = line.to - line.from;
	// So short a line has no usable direction for its axis.
	if (Length(axis) < 1e-4f)
		return;
	// Gives both sides of the start, then both sides of the end, the same corner order as for
	// particles. The sign of the half width tells the sides apart.
	for (const bool isEnd : {false, true})
		for (const float side : {-1.0f, 1.0f})
		{
			Vertex c{isEnd ? line.to : line.from,
					 axis,
					 {},
					 side * 0.5f * (isEnd ? line.toWidth : line.fromWidth),
					 0.0f,
					 0.3f,
					 0.0f,
					 side,
					 0.0f};
			PackColor(c.color, isEnd ? line.toColor : line.fromColor);
			vertices.push_back(c);
		}
}

void ParticleRenderer::Upload()
{
	using namespace Ogre;
	const std::size_t quads = vertices.size() / 4;
	auto &buffers = HardwareBufferManager::getSingleton();
	if (quads > quadCapacity)
	{
		// Doubling keeps a growing effect from reallocating every frame: 300 quads make room for
		// 600. The capacity never shrinks.
		quadCapacity = std::max<std::size_t>(quads * 2, 256);
		vertexData.vertexBufferBinding->setBinding(
			0, buffers.createVertexBuffer(sizeof(Vertex), quadCapacity * 4, HBU_CPU_TO_GPU));
		std::vector<std::uint32_t> indices;
		indices.reserve(quadCapacity * 6);
		// Quad 1, for example, gets the indices 4, 5, 6, 6, 5, 7. They depend on the capacity
		// alone, so later frames just draw fewer of them.
		for (std::uint32_t quad = 0; quad < quadCapacity; ++quad)
			for (const std::uint32_t vertex : {0, 1, 2, 2, 1, 3})
				indices.push_back(quad * 4 + vertex);
		indexData.indexBuffer = buffers.createIndexBuffer(HardwareIndexBuffer::IT_32BIT, indices.size(), HBU_GPU_ONLY);
		indexData.indexBuffer->writeData(0, indices.size() * 4, indices.data());
	}
	// The last argument discards the old contents, so the driver needn't wait for a frame that
	// still reads them.
	vertexData.vertexBufferBinding->getBuffer(0)->writeData(0, vertices.size() * sizeof(Vertex), vertices.data(), true);
	vertexData.vertexCount = vertices.size();
	indexData.indexCount = quads * 6;
}

}
