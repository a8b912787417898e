#pragma once

#include <string>

namespace Talvaro
{

template <class T> class ClassInfo;

// Names a scene. In content: its name.
struct SceneReference
{
	std::string sceneName;

	static void Describe(ClassInfo<SceneReference> &c);

	const std::string &SceneName() const { return sceneName; }
	bool IsSet() const { return !sceneName.empty(); }
	operator const std::string &() const { return sceneName; }
};

}
