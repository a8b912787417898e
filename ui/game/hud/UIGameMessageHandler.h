#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/language/TextKeys.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

// Shows the server's game messages and reward notices as short-lived pop-ups, while it is enabled.
class UIGameMessageHandler : public Component
{
public:
	static void Describe(ClassInfo<UIGameMessageHandler> &c);

	// Templates with a Text on or below their root. The reward templates default to messagePrefab.
	Ref<SceneObject> messagePrefab, rewardExpPrefab, rewardGoldPrefab, rewardItemPrefab;
	Ref<SceneObject> dealingGoldPrefab; // defaults to rewardGoldPrefab
	UILocaleKeySetting formatKeyRewardExp = UIFormatKeys::UI_FORMAT_NOTIFY_REWARD_EXP;
	UILocaleKeySetting formatKeyRewardGold = UIFormatKeys::UI_FORMAT_NOTIFY_REWARD_GOLD;
	// For the gold of a trade. It arrives as the same notice as a reward, which the rule may pay in another currency.
	UILocaleKeySetting formatKeyDealingGold = UIFormatKeys::UI_FORMAT_NOTIFY_REWARD_GOLD;
	UILocaleKeySetting formatKeyRewardItem = UIFormatKeys::UI_FORMAT_NOTIFY_REWARD_ITEM;
	Ref<SceneObject> messageContainer;
	float visibleDuration = 0.0f; // seconds
	int maxMessages = 0;          // the oldest make room; 0: unlimited
	// What messages must not hide, besides the titles of windows. Where they would, they stand at `offsetAboveWindows`,
	// or else below one of these, or the newest stands at the bottom of the screen.
	std::vector<Ref<SceneObject>> keptVisible;
	float offsetAboveWindows = 12.0f;

	void OnReceiveGameMessage(GameMessage message);
	// Shows a refusal that a held key or an attack repeats, once at a time.
	void ShowNotice(const std::string &text);
	// The server also reports rewards of nothing, which show no pop-up.
	void OnNotifyRewardExp(std::int32_t exp);
	void OnNotifyRewardGold(std::int32_t gold);
	void OnNotifyRewardItem(std::int32_t dataId, std::int16_t amount);

protected:
	void OnEnable() override;
	void OnDisable() override;
	void OnUpdate() override;

private:
	void AvoidCovering();
	void AnnounceNightfall();
	void ShowPopup(const SceneObject *prefab, std::string text, float durationFactor = 1.0f);

	bool isTakenAlong = false; // the host has brought this guest to the map; to be shown once the player is there
	std::string lastNotice;
	double lastNoticeTime = 0.0;            // unscaled
	std::optional<Vector3> respawnPosition; // the local player's, as last seen
	int level = 0;                          // the local player's, as last seen; 0 before that
	bool isNightNear = false;
	std::optional<Vector2> usualOffset; // of the container
};

}
