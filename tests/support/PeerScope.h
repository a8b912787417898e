#pragma once

#include "engine/core/scene/Application.h"

namespace Talvaro
{

// Makes a peer the current one until the end of the scope, then restores the previous peer, which must outlive the
// scope. If no peer was current, this one stays current. Tests with several peers need it around code that uses
// Application::Current(), such as GameInstance::Singleton(), the game data registries and free coroutines.
//
//   const PeerScope onGuest(guest.App());
//   auto sword = CharacterItem::Create(swordId); // looked up in the guest's registry
class [[nodiscard]] PeerScope
{
public:
	explicit PeerScope(Application &peer) : previous(Application::HasCurrent() ? &Application::Current() : nullptr)
	{
		peer.MakeCurrent();
	}
	~PeerScope()
	{
		if (previous)
			previous->MakeCurrent();
	}
	PeerScope(const PeerScope &) = delete;
	PeerScope &operator=(const PeerScope &) = delete;

private:
	Application *const previous;
};

}
