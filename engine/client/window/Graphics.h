#pragma once

#include <memory>
#include <string>

#include <Ogre.h>

#include <glm/gtc/quaternion.hpp>
#include <glm/vec3.hpp>

namespace Talvaro
{

// Owns the process's Ogre root, render window and scene manager. Throws if initialization fails.
class Graphics
{
public:
	static constexpr int UiZOrder = 1000; // z-order of the UI viewport, above all cameras

	Graphics(unsigned long windowHandle, int width, int height, int antialias, const std::string &shaderFolder);
	~Graphics();

	Ogre::RenderWindow &Window() { return *window; }
	Ogre::SceneManager &Scene() { return *scene; }
	bool HasShaders() const { return hasShaders; } // nothing is drawn without them

	void Resize(int width, int height);
	void Draw();

private:
	std::unique_ptr<Ogre::LogManager> log;
	std::unique_ptr<Ogre::LogListener> listener;
	std::unique_ptr<Ogre::RenderTargetListener> fenceKeeper; // with Mesa's software renderer only
	std::unique_ptr<Ogre::Root> root;
	Ogre::RenderWindow *window = nullptr;
	Ogre::SceneManager *scene = nullptr;
	bool hasShaders = false;
};

// Conversions from GLM to Ogre types.
inline Ogre::Vector3 ToOgre(const glm::vec3 &v)
{
	return {v.x, v.y, v.z};
}
inline Ogre::Quaternion ToOgre(const glm::quat &q)
{
	return {q.w, q.x, q.y, q.z};
}

}
