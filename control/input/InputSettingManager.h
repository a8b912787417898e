#pragma once

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/ui/input/Keys.h"

namespace Talvaro
{

struct NameHash : std::hash<std::string_view>
{
	using is_transparent = void;
};
// A hash map by input name whose look-ups don't allocate.
template <class T> using NameMap = std::unordered_map<std::string, T, NameHash, std::equal_to<>>;

// Extra keys for named buttons; they add to the engine's bindings and never mask them. The first instance persists
// across scenes, and any later one destroys its object.
class InputSettingManager : public Component
{
public:
	static void Describe(ClassInfo<InputSettingManager> &c);

	struct InputSetting
	{
		std::string keyName;
		Key keyCode = Key::None;
		static void Describe(ClassInfo<InputSetting> &c);
	};
	std::vector<InputSetting> settings; // read once, on creation

	static InputSettingManager *Singleton();
	std::span<const Key> KeysOf(std::string_view name) const;

protected:
	void OnCreate() override;

private:
	NameMap<std::vector<Key>> keysByName;
};

}
