#pragma once

#include <string>

namespace Talvaro
{

template <class T> class ClassInfo;

// A reference to a scene. In content: the scene's name.
struct SceneReference
{
	std::string sceneName;

	static void Describe(ClassInfo<SceneReference> &c);

	const std::string &SceneName() const { return sceneName; }
	bool IsSet() const { return !sceneName.empty(); }
	operator const std::string &() const { return sceneName; }
};

}
