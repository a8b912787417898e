#pragma once

#include "engine/core/scene/Application.h"

namespace Talvaro
{

// Factories for the settings assets that content leaves unset. Where the default class is in a higher library, that
// library registers it at startup, before any peer is created:
//
//   ProvideDefault<BaseGMCommands, DefaultGMCommands>("DefaultGMCommands");
namespace Detail
{
template <class Base> inline Base *(*makeDefault)(Application &app) = nullptr;
template <class Base> inline const char *defaultName = "";
}

template <class Base, class Default> void ProvideDefault(const char *name)
{
	Detail::defaultName<Base> = name;
	Detail::makeDefault<Base> = [](Application &app) -> Base *
	{ return &app.content.Create<Default>(Detail::defaultName<Base>); };
}

// Returns null if no default was registered.
template <class Base> Base *MakeDefault(Application &app)
{
	return Detail::makeDefault<Base> ? Detail::makeDefault<Base>(app) : nullptr;
}

}
