#pragma once

#include <memory>
#include <string>

#include <Ogre.h>

#include <glm/gtc/quaternion.hpp>
#include <glm/vec3.hpp>

namespace Talvaro
{

// The renderer of the process, on one window. Throws a text for people when it can't start.
class Graphics
{
public:
	static constexpr int WindowsPlace = 1000; // among the viewports: above all cameras

	Graphics(unsigned long windowHandle, int width, int height, int antialias, const std::string &shaderFolder);
	~Graphics();

	Ogre::RenderWindow &Window() { return *window; }
	Ogre::SceneManager &Scene() { return *scene; }
	bool HasShaders() const { return hasShaders; } // without them nothing is painted

	void Resize(int width, int height);
	void Draw();

private:
	std::unique_ptr<Ogre::LogManager> log;
	std::unique_ptr<Ogre::LogListener> listener;
	std::unique_ptr<Ogre::Root> root;
	Ogre::RenderWindow *window = nullptr;
	Ogre::SceneManager *scene = nullptr;
	bool hasShaders = false;
};

// Vectors of the game and of the renderer.
inline Ogre::Vector3 ToOgre(const glm::vec3 &v)
{
	return {v.x, v.y, v.z};
}
inline Ogre::Quaternion ToOgre(const glm::quat &q)
{
	return {q.w, q.x, q.y, q.z};
}

}
