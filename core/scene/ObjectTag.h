#pragma once

#include <string>

namespace Talvaro
{

template <class T> class ClassInfo;

// Names the tag of scene objects. In content: the tag.
struct ObjectTag
{
	std::string tag;

	static void Describe(ClassInfo<ObjectTag> &c);

	const std::string &Tag() const { return tag; }
	void Set(std::string value) { tag = std::move(value); }
	operator const std::string &() const { return tag; }
};

}
