#include "core/language/DisconnectText.h"

#include "core/language/LanguageManager.h"
#include "engine/net/transport/Transport.h"

namespace Talvaro
{

std::string GetDisconnectText(const DisconnectInfo &info)
{
	switch (info.reason)
	{
	case DisconnectReason::ConnectionFailed:
		return LanguageManager::GetText("UI_ERROR_CONNECTION_FAILED");
	case DisconnectReason::Timeout:
		return LanguageManager::GetText("UI_ERROR_CONNECTION_TIMEOUT");
	case DisconnectReason::HostUnreachable:
		return LanguageManager::GetText("UI_ERROR_HOST_UNREACHABLE");
	case DisconnectReason::RemoteConnectionClose:
		return LanguageManager::GetText("UI_ERROR_REMOTE_CONNECTION_CLOSE");
	case DisconnectReason::DisconnectPeerCalled:
		return LanguageManager::GetText(std::string(info.extraData.begin(), info.extraData.end()),
										LanguageManager::GetText("UI_ERROR_KICKED_FROM_SERVER"));
	case DisconnectReason::ConnectionRejected:
		return LanguageManager::GetText("UI_ERROR_CONNECTION_REJECTED");
	case DisconnectReason::InvalidProtocol:
		return LanguageManager::GetText("UI_ERROR_INVALID_PROTOCOL");
	}
	return LanguageManager::GetUnknowTitle();
}

}
