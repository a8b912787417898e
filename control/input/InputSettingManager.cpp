#include "control/input/InputSettingManager.h"

#include <algorithm>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

void InputSettingManager::InputSetting::Describe(ClassInfo<InputSetting> &c)
{
	c.Fields<&InputSetting::keyName, &InputSetting::keyCode>();
}

void InputSettingManager::Describe(ClassInfo<InputSettingManager> &c)
{
	c.Base<Component>();
	c.Fields<&InputSettingManager::settings>();
}

InputSettingManager *InputSettingManager::Singleton()
{
	return Application::Current().Get<Ref<InputSettingManager>>();
}

std::span<const Key> InputSettingManager::KeysOf(std::string_view name) const
{
	const auto found = keysByName.find(name);
	return found == keysByName.end() ? std::span<const Key>() : found->second;
}

void InputSettingManager::OnCreate()
{
	auto &singleton = App().Get<Ref<InputSettingManager>>();
	if (singleton)
		return Self().Destroy();
	singleton = this;
	App().scenes.MakePersistent(Self());
	for (const auto &[name, key] : settings)
		if (std::vector<Key> &keys = keysByName[name]; std::find(keys.begin(), keys.end(), key) == keys.end())
			keys.push_back(key);
}

}
