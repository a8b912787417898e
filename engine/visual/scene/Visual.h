#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Visual;

// The backend's state for one visual component. Destroyed with the component or the backend, whichever goes first.
struct RenderProxy
{
	virtual ~RenderProxy() = default;
};

// The registry of a peer's visual components: app.Get<VisualWorld>(). The renderer consumes a dirty list, so its work
// scales with the changes and not with the scene. Without a renderer only the active list is maintained.
class VisualWorld
{
public:
	VisualWorld() = default;
	~VisualWorld();
	VisualWorld(const VisualWorld &) = delete;
	VisualWorld &operator=(const VisualWorld &) = delete;

	// All enabled and active visuals, unordered.
	const std::vector<Visual *> &Active() const { return active; }

	// Called by the peer's single renderer. Starting marks every active visual as changed.
	void StartTracking();
	void StopTracking(); // destroys all proxies
	// Returns and clears the visuals enabled, disabled or modified since the last call. Transforms are not tracked
	// here.
	std::vector<Visual *> TakeChanged();

private:
	friend class Visual;

	std::vector<Visual *> active;
	std::vector<Visual *> changed; // null where the component was destroyed
	std::vector<Visual *> proxied;
	bool isTracking = false;
};

// Base class of visible and audible components. They hold plain state; engine/client presents it.
class Visual : public Component
{
public:
	static void Describe(ClassInfo<Visual> &c);
	~Visual() override;

	// Marks the component dirty. Call it after writing a field directly; setters call it themselves.
	void Changed();

	void OnEnable() override;
	void OnDisable() override;

	// For the rendering and audio backends only.
	RenderProxy *Proxy() const { return proxy.get(); }
	void SetProxy(std::unique_ptr<RenderProxy> value);

private:
	friend class VisualWorld;
	static constexpr std::size_t noIndex = ~std::size_t{0};

	VisualWorld *world = nullptr; // set when first enabled
	std::unique_ptr<RenderProxy> proxy;
	std::size_t activeIndex = noIndex, changedIndex = noIndex, proxiedIndex = noIndex;
};

}
