import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import type { JoinCallRequest } from "#web/api/calls/bot-session.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"

/**
 * Sends the bot into a call. After a failure it may be there all the same, because only the answer was lost, and the user
 * must know that the call is being recorded.
 */
export const joinCall = async (request: JoinCallRequest): Promise<CallBotSession> => {
  try {
    return await legacyCallBotsClient.joinCall(request)
  } catch (error) {
    const { meetingLink, threadId } = request
    const active = await legacyCallBotsClient.listActiveSessions().catch(() => [])
    const sent = active.find(
      (session) =>
        linksMatch(session.meetingLink, meetingLink) && (threadId === undefined || session.threadId === threadId),
    )
    if (!sent) throw error
    return sent
  }
}
