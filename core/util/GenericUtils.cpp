#include "core/util/GenericUtils.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "engine/core/math/Random.h"
#include "engine/core/text/Text.h"
#include "engine/platform/Digest.h"
#include "engine/ui/layout/Place.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro::GenericUtils
{

namespace
{

// Two sums that take turns, up to the text's end or its first 0.
template <class Text> int HashId(const Text &text)
{
	std::uint32_t sums[2] = {5381, 5381};
	for (std::size_t i = 0; i < text.size() && text[i] != 0; ++i)
		sums[i % 2] = sums[i % 2] * 33 ^ static_cast<std::uint32_t>(text[i]);
	return static_cast<int>(sums[0] + sums[1] * 1566083941u);
}

}

int GenerateHashId(std::string_view id)
{
	// Plain letters are their own 16-bit units: most names need no conversion.
	const bool isPlain = std::ranges::all_of(id, [](unsigned char letter) { return letter < 0x80; });
	return isPlain ? HashId(id) : HashId(ToUtf16(id));
}

std::string GetUniqueId(int length, std::string_view mask)
{
	std::string id;
	id.reserve(static_cast<std::size_t>(length));
	std::array<unsigned char, 32> bytes;
	while (static_cast<int>(id.size()) < length)
	{
		SecureRandomBytes(bytes.data(), bytes.size());
		for (const unsigned char byte : bytes)
			if (byte != 0 && static_cast<int>(id.size()) < length)
				id += mask[byte % mask.size()];
	}
	return id;
}

std::string GetMD5(std::string_view text)
{
	return Md5Hex(text);
}

int GetNegativePositive()
{
	return Application::Current().random.Value() > 0.5f ? 1 : -1;
}

std::string ToBonusString(double value, int decimals)
{
	return (value >= 0.0 ? "+" : "") + FormatNumber(value, decimals);
}

void SetLayerRecursively(SceneObject *object, int layerIndex, bool includeInactive)
{
	if (!object)
		return;
	object->SetLayer(layerIndex);
	for (SceneObject *child : object->Children())
		if (includeInactive || child->IsActive())
			SetLayerRecursively(child, layerIndex, includeInactive);
}

void RemoveChildren(SceneObject *object)
{
	for (int i = object ? static_cast<int>(object->Children().size()) : 0; i-- > 0;)
		object->Child(i)->Destroy();
}

void SetChildrenActive(SceneObject *object, bool isActive)
{
	if (!object)
		return;
	// A child that is switched may remove its siblings.
	const std::vector<Ref<SceneObject>> children(object->Children().begin(), object->Children().end());
	for (const Ref<SceneObject> &child : children)
		if (child)
			child->SetActive(isActive);
}

void SetAndStretchToParentSize(SceneObject *rect, SceneObject *parentRect)
{
	if (!rect || !parentRect)
		return;
	rect->SetParent(parentRect, false);
	rect->GetOrAdd<Place>().Stretch();
}

bool IsFocusInputField()
{
	return Application::Current().Get<Ui>().IsTyping();
}

}
