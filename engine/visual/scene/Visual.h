#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Application;
class Visual;

// What a renderer keeps for one visual component. Goes with the component, or with the renderer if that goes first.
struct VisualMirror
{
	virtual ~VisualMirror() = default;
};

// Everything of one peer that can be seen: app.Get<VisualWorld>(). A renderer takes from here what has changed, so that
// its work follows the changes and not the size of the scene. Without a renderer only the list of what is shown is
// kept.
class VisualWorld
{
public:
	VisualWorld() = default;
	~VisualWorld();
	VisualWorld(const VisualWorld &) = delete;
	VisualWorld &operator=(const VisualWorld &) = delete;

	// All that is enabled and active, in no order.
	const std::vector<Visual *> &Shown() const { return shown; }

	// For the one renderer of the peer. Starting reports everything that is shown as changed.
	void StartWatching();
	void StopWatching(); // drops all mirrors
	// What was shown, hidden or altered since the last call. Places in space are not followed here.
	std::vector<Visual *> TakeChanged();

private:
	friend class Visual;

	std::vector<Visual *> shown;
	std::vector<Visual *> changed; // none where a component is gone
	std::vector<Visual *> mirrored;
	bool isWatched = false;
};

// Base of the components that can be seen. They hold plain state; drawing is the renderer's affair.
class Visual : public Component
{
public:
	static void Describe(ClassInfo<Visual> &c);
	~Visual() override;

	// After state was written that the renderer should look at again. Setters do it themselves.
	void Changed();

	void OnEnable() override;
	void OnDisable() override;

	// The renderer's own.
	VisualMirror *Mirror() const { return mirror.get(); }
	void SetMirror(std::unique_ptr<VisualMirror> value);

private:
	friend class VisualWorld;
	static constexpr std::size_t none = ~std::size_t{0};

	VisualWorld *world = nullptr; // once it has been shown
	std::unique_ptr<VisualMirror> mirror;
	std::size_t shownAt = none, changedAt = none, mirroredAt = none;
};

}
