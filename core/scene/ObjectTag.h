#pragma once

#include <string>

namespace Talvaro
{

template <class T> class ClassInfo;

// A scene object tag. In content: the tag string.
struct ObjectTag
{
	std::string tag;

	static void Describe(ClassInfo<ObjectTag> &c);

	const std::string &Tag() const { return tag; }
	void Set(std::string value) { tag = std::move(value); }
	operator const std::string &() const { return tag; }
};

}
