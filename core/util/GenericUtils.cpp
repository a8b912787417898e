/*
 * Provides helpers for ids, number text and scene objects. The id and digest functions use no
 * Application state, whereas the random sign and the focus check need a current Application.
 */
#include "core/util/GenericUtils.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "engine/core/math/Random.h"
#include "engine/core/text/Text.h"
#include "engine/platform/Digest.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro::GenericUtils
{

namespace
{

// Two interleaved djb2 (xor variant) hashes over the code units, up to the first NUL.
template <class Text> int HashId(const Text &text)
{
	// Even positions feed the first hash, odd ones the second. For "a" the first becomes 5381 * 33
	// ^ 97 = 177604 and the second stays 5381. Unsigned arithmetic makes the overflow wrap.
	std::uint32_t hashes[2] = {5381, 5381};
	for (std::size_t i = 0; i < text.size() && text[i] != 0; ++i)
		hashes[i % 2] = hashes[i % 2] * 33 ^ static_cast<std::uint32_t>(text[i]);
	// The cast can produce negative ids.
	return static_cast<int>(hashes[0] + hashes[1] * 1566083941u);
}

}

int GenerateHashId(std::string_view id)
{
	// Fast path: ASCII bytes equal their UTF-16 code units, so most names need no conversion.
	const bool isAscii = std::ranges::all_of(id, [](unsigned char byte) { return byte < 0x80; });
	return isAscii ? HashId(id) : HashId(ToUtf16(id));
}

std::string GetUniqueId(int length, std::string_view mask)
{
	std::string id;
	// A negative length would become a huge size here, and reserve would throw.
	id.reserve(static_cast<std::size_t>(length));
	std::array<unsigned char, 32> bytes;
	while (static_cast<int>(id.size()) < length)
	{
		SecureRandomBytes(bytes.data(), bytes.size());
		// Zero bytes are skipped, so a block may yield fewer than 32 characters and the outer loop
		// draws another. `mask` must not be empty, because its size is the divisor.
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
	// Zero also gets a plus sign.
	return (value >= 0.0 ? "+" : "") + FormatNumber(value, decimals);
}

void SetLayerRecursively(SceneObject *object, int layerIndex, bool includeInactive)
{
	if (!object)
		return;
	object->SetLayer(layerIndex);
	// Without `includeInactive`, an inactive child shields its whole subtree. The starting object
	// is set even when inactive.
	for (SceneObject *child : object->Children())
		if (includeInactive || child->IsActive())
			SetLayerRecursively(child, layerIndex, includeInactive);
}

void RemoveChildren(SceneObject *object)
{
	// Counts down, so the remaining indices stay valid if a destroyed child leaves the list.
	for (int i = object ? static_cast<int>(object->Children().size()) : 0; i-- > 0;)
		object->Child(i)->Destroy();
}

void SetChildrenActive(SceneObject *object, bool isActive)
{
	if (!object)
		return;
	// Iterates over a copy: an activation callback may destroy siblings.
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
	rect->GetOrAdd<LayoutRect>().Stretch();
}

bool IsFocusInputField()
{
	return Application::Current().Get<Ui>().IsTyping();
}

}
