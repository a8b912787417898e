#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/math/Maths.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/SceneObject.h"

namespace Talvaro::GenericUtils
{

inline constexpr std::string_view UniqueIdLetters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ1234567890";

// The number under which save files, databases and messages know a name. Its 16-bit code units count, up to the first
// 0.
int GenerateHashId(std::string_view id);
// A text for characters, items, buildings and the like, from the cryptographic source.
std::string GetUniqueId(int length = 8, std::string_view mask = UniqueIdLetters);
// 32 lower-case hexadecimal digits.
std::string GetMD5(std::string_view text);
// The three above may be called from any thread; what follows belongs to the main loop.

int GetNegativePositive(); // 1 or -1
// "+1,250": with a sign unless it is below zero.
std::string ToBonusString(double value, int decimals = 0);

template <class T> void Shuffle(std::vector<T> &list)
{
	for (int i = 0; i + 1 < static_cast<int>(list.size()); ++i)
		std::swap(list[i], list[Application::Current().random.Range(i, static_cast<int>(list.size()))]);
}

// What follows does nothing for a missing object.
void SetLayerRecursively(SceneObject *object, int layerIndex, bool includeInactive);
void RemoveChildren(SceneObject *object);
void SetChildrenActive(SceneObject *object, bool isActive);

template <class T> T *GetOrAddComponent(SceneObject *object)
{
	return object ? &object->GetOrAdd<T>() : nullptr;
}

// The Remove operations act at once.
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
		const bool isLast = &found == object;
		found.DestroyNow();
		if (isLast)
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

// Makes a widget a child of another one and as large.
void SetAndStretchToParentSize(SceneObject *rect, SceneObject *parentRect);
// Whether the player is typing a text: keys mean letters then.
bool IsFocusInputField();

inline Color SetAlpha(Color color, float alpha)
{
	color.a = alpha;
	return color;
}

}
