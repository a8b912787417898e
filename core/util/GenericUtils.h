#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/SceneObject.h"

namespace Talvaro::GenericUtils
{

inline constexpr std::string_view UniqueIdAlphabet = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ1234567890";

// Hashes a name to the data id used in save files, databases and messages. Covers its UTF-16 code units up to the first
// NUL.
int GenerateHashId(std::string_view id);
// A random id for characters, items, buildings and so on, from the cryptographic random generator.
std::string GetUniqueId(int length = 8, std::string_view mask = UniqueIdAlphabet);
// 32 lower-case hexadecimal digits.
std::string GetMD5(std::string_view text);
// The three functions above are thread-safe; the rest are for the main thread only.

int GetNegativePositive(); // 1 or -1
// Formats with an explicit sign: "+1,250", "-5".
std::string ToBonusString(double value, int decimals = 0);

// Fisher-Yates shuffle with the current peer's random generator.
template <class T> void Shuffle(std::vector<T> &list)
{
	for (int i = 0; i + 1 < static_cast<int>(list.size()); ++i)
		std::swap(list[i], list[Application::Current().random.Range(i, static_cast<int>(list.size()))]);
}

// The following functions accept a null object and then do nothing.
void SetLayerRecursively(SceneObject *object, int layerIndex, bool includeInactive);
void RemoveChildren(SceneObject *object);
void SetChildrenActive(SceneObject *object, bool isActive);

template <class T> T *GetOrAddComponent(SceneObject *object)
{
	return object ? &object->GetOrAdd<T>() : nullptr;
}

// The following Remove functions destroy immediately, not at the end of the frame.
template <class T> void RemoveComponents(SceneObject *object)
{
	if (object)
		for (T *component : object->GetAll<T>())
			component->DestroyNow();
}
template <class T> void RemoveComponentsInChildren(SceneObject *object, bool includeInactive)
{
	if (object)
		for (T *component : object->GetAllInChildren<T>(includeInactive))
			component->DestroyNow();
}
template <class T> void RemoveComponentsInParent(SceneObject *object, bool includeInactive)
{
	for (; object; object = object->Parent())
		if (includeInactive || object->IsActive())
			RemoveComponents<T>(object);
}
template <class T> void RemoveObjectsByComponentInChildren(SceneObject *object, bool includeInactive)
{
	while (T *component = object ? object->GetInChildren<T>(includeInactive) : nullptr)
	{
		SceneObject &found = component->Self();
		const bool isRoot = &found == object;
		found.DestroyNow();
		if (isRoot)
			return;
	}
}
template <class T> void RemoveObjectsByComponentInParent(SceneObject *object, bool includeInactive)
{
	while (object)
	{
		SceneObject *parent = object->Parent();
		if ((includeInactive || object->IsActive()) && object->Get<T>())
			object->DestroyNow();
		object = parent;
	}
}

// Reparents a widget and stretches it to fill its new parent.
void SetAndStretchToParentSize(SceneObject *rect, SceneObject *parentRect);
// Whether a text input has keyboard focus, in which case hotkeys must be ignored.
bool IsFocusInputField();

inline Color SetAlpha(Color color, float alpha)
{
	color.a = alpha;
	return color;
}

}
