/*
 * Keeps the current session pointer in the current Application.
 */
#include "core/contracts/ICharacterSession.h"

#include "engine/core/scene/Application.h"

namespace Talvaro
{

namespace
{

struct CurrentSession
{
	// Null until SetCurrent is called; the pointer does not own the session.
	ICharacterSession *session = nullptr;
};

}

ICharacterSession *ICharacterSession::Current()
{
	return Application::Current().Get<CurrentSession>().session;
}

void ICharacterSession::SetCurrent(ICharacterSession *session)
{
	Application::Current().Get<CurrentSession>().session = session;
}

}
