/*
 * Keeps the current character session in the current Application, null until SetCurrent stores
 * one. The pointer does not own the session, which must outlive its use here.
 */
#include "character/ICharacterSession.h"

#include "engine/core/Application.h"

namespace Talvaro
{

namespace
{

struct CurrentSession
{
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
