#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/util/DevExtUtils.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Component.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/widgets/Control.h"
#include "engine/ui/widgets/Window.h"

namespace Talvaro
{

// An event together with the object that owns it.
template <class... Args> struct EventSource
{
	Object &owner;
	Event<Args...> &event;
};

// Base of every window, dialog and list entry. It is shown and hidden by switching its root object together with the
// canvas and the hit testing on that root. Show or Hide also runs once at creation, before any data exists.
// A window overrides OnShowing to subscribe and fill itself; ARCHITECTURE.md has a complete example.
class UIBase : public Component, public IHideable
{
public:
	static void Describe(ClassInfo<UIBase> &c);

	static inline DevExtHook<UIBase> showHook{"UIBase", "Show"};
	static inline DevExtHook<UIBase> hideHook{"UIBase", "Hide"};

	bool hideOnAwake = false;
	bool moveToLastSiblingOnShow = false; // draws it on top of its siblings
	Ref<SceneObject> root;                // null: its own object
	Event<> onShow, onHide;               // raised by every call, even if the state doesn't change

	~UIBase() override;

	SceneObject &CacheRoot();
	Canvas *CacheRootCanvas() const { return cacheRootCanvas; }
	HitTestGroup *CacheGraphicRaycaster() const { return cacheGraphicRaycaster; }
	bool AlreadyCachedComponents() const { return alreadyCachedComponents; }

	// True if the root's own flag is set and its canvas is enabled; ancestors don't count.
	virtual bool IsVisible();
	virtual void Show();
	void Hide() override;
	void Toggle();
	void SetVisible(bool isVisible) { isVisible ? Show() : Hide(); }

protected:
	// Called at the start of every Show, after the listeners of the previous one were removed.
	virtual void OnShowing() {}

	// Subscribes until the window is hidden, shown anew or destroyed. `listener` is a callable, or a method of this
	// window that takes all of the event's arguments or none. A null source is skipped.
	//   Listen(discovery, &LanDiscovery::onReceivedBroadcast, &UILanConnection::OnReceivedBroadcast);
	//   Listen(characters.OnSelect(), &UICharacterList::OnSelectEntry);
	//   Listen(buttonStart, &UICharacterList::OnClickStart);
	template <class Source, class Owner, class... Args, class Listener>
	void Listen(const Source &source, Event<Args...> Owner::*event, Listener listener)
	{
		if (source)
			Listen(EventSource<Args...>{*source, (*source).*event}, std::move(listener));
	}
	template <class Listener> void Listen(Button *button, Listener listener)
	{
		Listen(button, &Button::onClick, std::move(listener));
	}
	template <class... Args, class Listener> void Listen(EventSource<Args...> source, Listener listener)
	{
		source.event.Add(&listenerKey,
						 [self = Ref<UIBase>(this), listener = std::move(listener)](Args... args)
						 {
							 if (self)
								 self->Invoke(listener, args...);
						 });
		subscriptions.push_back({&source.owner, [&event = source.event](const Object *key) { event.RemoveAll(key); }});
	}

	virtual void CacheComponents();
	void OnCreate() override;

private:
	struct Subscription
	{
		Ref<Object> source;
		std::function<void(const Object *key)> remove;
	};

	template <class Listener, class... Args> void Invoke(const Listener &listener, Args &...args)
	{
		if constexpr (std::is_invocable_v<Listener, Args &...>)
			listener(args...);
		else
			listener();
	}
	template <class Method, class Owner, class... Args> void Invoke(Method Owner::*method, Args &...args)
	{
		if constexpr (std::is_invocable_v<decltype(method), Owner &, Args &...>)
			(static_cast<Owner &>(*this).*method)(args...);
		else
			(static_cast<Owner &>(*this).*method)();
	}
	void RemoveListeners();

	Object listenerKey; // tells the listeners of Listen from those that content binds to this window
	std::vector<Subscription> subscriptions;
	Ref<Canvas> cacheRootCanvas;
	Ref<HitTestGroup> cacheGraphicRaycaster;
	bool alreadyCachedComponents = false;
	bool isAwaken = false;
};

// Activates or deactivates an optional object, or the object of an optional component.
inline void SetActive(SceneObject *object, bool isActive)
{
	if (object)
		object->SetActive(isActive);
}
inline void SetActive(const Component *component, bool isActive)
{
	if (component)
		component->Self().SetActive(isActive);
}
inline void SetActive(const std::vector<Ref<SceneObject>> &objects, bool isActive)
{
	for (SceneObject *object : objects)
		SetActive(object, isActive);
}

// Activates the first objects and deactivates the second, or the other way round.
inline void SwitchObjects(const std::vector<Ref<SceneObject>> &whenTrue, const std::vector<Ref<SceneObject>> &whenFalse,
						  bool condition)
{
	SetActive(whenTrue, condition);
	SetActive(whenFalse, !condition);
}
}
