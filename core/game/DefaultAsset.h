#pragma once

#include "engine/core/scene/Application.h"

namespace Talvaro
{

// Settings that no content file gives are made by code. Where their class belongs to an upper folder, that folder names
// it at start-up, before any peer is made:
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

// None when nobody has provided one.
template <class Base> Base *MakeDefault(Application &app)
{
	return Detail::makeDefault<Base> ? Detail::makeDefault<Base>(app) : nullptr;
}

}
