#include "engine/client/scene/Sparks.h"

#include <cmath>

#include <glm/geometric.hpp>

#include "engine/client/scene/SceneView.h"
#include "engine/client/window/Graphics.h"
#include "engine/visual/scene/Line.h"
#include "engine/visual/scene/ParticleSource.h"
#include "engine/visual/shapes/ShapeRenderer.h"

namespace Talvaro
{

// As World.glsl reads it.
struct Sparks::Corner
{
	Vector3 at, axis;
	std::uint8_t colour[4];
	float halfWidth, halfHeight, softness, glow;
	float u, v;
};

namespace
{

constexpr std::size_t mostParticles = 2000; // of one source

void Write(std::uint8_t (&bytes)[4], const Color &colour, float opacity = 1.0f)
{
	const float values[] = {colour.r, colour.g, colour.b, colour.a * opacity};
	for (int i = 0; i < 4; ++i)
		bytes[i] = static_cast<std::uint8_t>(Clamp01(values[i]) * 255.0f + 0.5f);
}

}

Sparks::Sparks(SceneView &view) : view(view), node(view.Scene().getRootSceneNode()->createChildSceneNode())
{
	using namespace Ogre;
	VertexDeclaration &form = *vertices.vertexDeclaration;
	form.addElement(0, 0, VET_FLOAT3, VES_POSITION);
	form.addElement(0, 12, VET_FLOAT3, VES_NORMAL);
	form.addElement(0, 24, VET_UBYTE4_NORM, VES_DIFFUSE);
	form.addElement(0, 28, VET_FLOAT4, VES_TEXTURE_COORDINATES, 0);
	form.addElement(0, 44, VET_FLOAT2, VES_TEXTURE_COORDINATES, 1);
	static_assert(sizeof(Corner) == 52);
	mRenderOp.vertexData = &vertices;
	mRenderOp.indexData = &indexes;
	mRenderOp.useIndexes = true;
	mRenderOp.operationType = RenderOperation::OT_TRIANGLE_LIST;
	setBoundingBox(AxisAlignedBox::BOX_INFINITE);
	setCastShadows(false);
	setRenderQueueGroup(DrawSparks);
	if (const auto material = MaterialManager::getSingleton().getByName("Sparks"))
		setMaterial(material);
	else
		setVisible(false);
}

Sparks::~Sparks()
{
	if (isAttached())
		node->detachObject(this);
}

void Sparks::Take(ParticleSource &source, bool isShown)
{
	if (isShown)
		clouds.try_emplace(&source);
	else
		clouds.erase(&source);
}

void Sparks::Take(Line &line, bool isShown)
{
	if (isShown)
		lines.insert(&line);
	else
		lines.erase(&line);
}

void Sparks::Update(float seconds)
{
	corners.clear();
	for (auto &[source, cloud] : clouds)
	{
		Move(*source, cloud, seconds);
		Draw(*source, cloud);
	}
	for (const Line *line : lines)
		Draw(*line);
	if (corners.empty() == isAttached())
	{
		if (isAttached())
			node->detachObject(this);
		else
			node->attachObject(this);
	}
	if (!corners.empty())
		Upload();
}

void Sparks::Move(ParticleSource &source, Cloud &cloud, float seconds)
{
	const ParticleEffect *effect = source.effect;
	if (!effect)
		return;
	const Vector3 here = source.Position(), step = here - cloud.before;
	cloud.before = here;
	for (Particle &p : cloud.particles)
	{
		p.age += seconds;
		p.way.y -= effect->fall * seconds;
		p.way *= std::max(0.0f, 1.0f - effect->drag * seconds);
		p.at += p.way * seconds;
		if (effect->wander > 0.0f)
			p.at += Vector3(std::sin(p.age * 2.3f + p.phase), 0.0f, std::cos(p.age * 1.9f + p.phase * 1.7f)) *
					(effect->wander * seconds);
		if (effect->follows && cloud.cycle > 0)
			p.at += step;
	}
	std::erase_if(cloud.particles, [](const Particle &p) { return p.age >= p.life; });

	if (std::exchange(cloud.cycle, source.Cycle()) != source.Cycle())
		Emit(source, cloud, effect->burst);
	if (!source.IsEmitting())
		return;
	cloud.owed += (source.rate > 0.0f ? source.rate : effect->rate) * seconds;
	const float due = std::floor(cloud.owed);
	cloud.owed -= due;
	Emit(source, cloud, static_cast<int>(std::min(due, 1000.0f)));
}

void Sparks::Emit(ParticleSource &source, Cloud &cloud, int count)
{
	const ParticleEffect &effect = *source.effect;
	const Renderer *surface = source.surface;
	const auto *shown = dynamic_cast<const ShapeRenderer *>(surface);
	const ShapeMesh *mesh = shown && shown->GetShape() ? &shown->GetShape()->Mesh() : nullptr;
	while (count-- > 0 && cloud.particles.size() < mostParticles)
	{
		Vector3 at = source.Position() + random.InSphere() * effect.radius;
		if (mesh && !mesh->corners.empty())
		{
			const int triangle = random.Range(0, static_cast<int>(mesh->corners.size() / 3)) * 3;
			float a = random.Value(), b = random.Value();
			if (a + b > 1.0f)
				a = 1.0f - a, b = 1.0f - b;
			const Vector3 first = mesh->corners[triangle].position;
			at = shown->Self().ToWorld(first + (mesh->corners[triangle + 1].position - first) * a +
									   (mesh->corners[triangle + 2].position - first) * b);
		}
		else if (surface) // a figure: somewhere about the body
			at = surface->Position() + Vector3(0.0f, 1.0f, 0.0f) + random.InSphere() * Vector3(0.35f, 0.9f, 0.35f);
		const float tilt = random.Range(0.0f, effect.spread), round = random.Range(0.0f, 360.0f);
		const Vector3 way = source.Rotation() * (FromEuler({0.0f, round, 0.0f}) * (FromEuler({tilt, 0.0f, 0.0f}) * Up));
		cloud.particles.push_back({at, way * random.Range(effect.speed.x, effect.speed.y), 0.0f,
								   random.Range(effect.life.x, effect.life.y), random.Range(0.0f, 6.3f)});
	}
}

void Sparks::Draw(const ParticleSource &source, const Cloud &cloud)
{
	if (!source.effect)
		return;
	const ParticleEffect &effect = *source.effect;
	for (const Particle &p : cloud.particles)
	{
		const float t = p.age / p.life, size = Lerp(effect.size.x, effect.size.y, t) * 0.5f;
		const float fade = std::min({1.0f, t * 8.0f, (1.0f - t) * 5.0f}); // nothing comes or goes all at once
		Corner corner{p.at, Zero, {}, size, size, effect.softness, effect.glow, 0.0f, 0.0f};
		Write(corner.colour, Lerp(effect.from, effect.to, t), fade);
		const Vector3 half = p.way * effect.stretch * 0.5f;
		const bool isStreak = effect.stretch > 0.0f && Length(half) > size;
		for (const auto &[u, v] : {std::pair{-1.0f, -1.0f}, {1.0f, -1.0f}, {-1.0f, 1.0f}, {1.0f, 1.0f}})
		{
			Corner c = corner;
			c.u = u;
			c.v = v;
			c.halfWidth *= u;
			c.halfHeight *= v;
			if (isStreak)
			{
				c.axis = half;
				c.at += half * v;
			}
			corners.push_back(c);
		}
	}
}

void Sparks::Draw(const Line &line)
{
	const Vector3 axis = line.to - line.from;
	if (Length(axis) < 1e-4f)
		return;
	for (const bool isEnd : {false, true})
		for (const float side : {-1.0f, 1.0f})
		{
			Corner c{isEnd ? line.to : line.from,
					 axis,
					 {},
					 side * 0.5f * (isEnd ? line.toWidth : line.fromWidth),
					 0.0f,
					 0.3f,
					 0.0f,
					 side,
					 0.0f};
			Write(c.colour, isEnd ? line.toColor : line.fromColor);
			corners.push_back(c);
		}
}

void Sparks::Upload()
{
	using namespace Ogre;
	const std::size_t quads = corners.size() / 4;
	auto &buffers = HardwareBufferManager::getSingleton();
	if (quads > room)
	{
		room = std::max<std::size_t>(quads * 2, 256);
		vertices.vertexBufferBinding->setBinding(0,
												 buffers.createVertexBuffer(sizeof(Corner), room * 4, HBU_CPU_TO_GPU));
		std::vector<std::uint32_t> order;
		order.reserve(room * 6);
		for (std::uint32_t quad = 0; quad < room; ++quad)
			for (const std::uint32_t corner : {0, 1, 2, 2, 1, 3})
				order.push_back(quad * 4 + corner);
		indexes.indexBuffer = buffers.createIndexBuffer(HardwareIndexBuffer::IT_32BIT, order.size(), HBU_GPU_ONLY);
		indexes.indexBuffer->writeData(0, order.size() * 4, order.data());
	}
	vertices.vertexBufferBinding->getBuffer(0)->writeData(0, corners.size() * sizeof(Corner), corners.data(), true);
	vertices.vertexCount = corners.size();
	indexes.indexCount = quads * 6;
}

}
