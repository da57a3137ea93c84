import type { GlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"
import { failureText } from "#web/api/client/failures.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import {
  type MeetingThreadActions,
  meetingThreadRequest,
  type NavigateToThread,
  OPEN_THREAD_FAILED_TEXT,
  toThread,
} from "../actions/meeting-threads.ts"
import { useOneAtATime } from "../actions/use-one-at-a-time.ts"
import { joinCall } from "./join-call.ts"
import { threadExistence, type ThreadExists } from "./thread-existence.ts"
import type { CallBotActions } from "./use-call-bot-actions.ts"

export interface JoinMeetingDeps {
  readonly callBotActions: Pick<CallBotActions, "upsertSession" | "joinCall">
  readonly threadActions: MeetingThreadActions
  readonly threadExists: ThreadExists
  readonly navigate: NavigateToThread
  readonly showToast: GlobalToast["showToast"]
  readonly setMobileDrawerOpen: (isOpen: boolean) => void
  readonly setAddOrvoModalOpen: (isOpen: boolean) => void
  /** The thread and the workspace of the current route. */
  readonly threadId: string | undefined
  readonly workspaceId: string | undefined
}

type MeetingToJoin = Pick<MeetingInfo, "id" | "title" | "meetingLink">

/** A silent join leaves the user where they are. */
export type JoinMeeting = (meeting: MeetingToJoin, options?: { readonly silent?: boolean }) => unknown

type LinkedMeeting = MeetingToJoin & { readonly meetingLink: string }

const JOIN_FAILED_TEXT = "Unable to join meeting. Please try again."
const ADD_FAILED_TEXT = "Couldn't join meeting"
const PHANTOM_EVENT = "callbot.thread.phantom_detected"

const logFailure = (text: string) => (error: unknown) => {
  console.warn(text, { error })
  return null
}

/** `earlier` is an active session of this meeting whose thread is missing. The user is shown it if the new join fails. */
const joinIntoMeetingThread = async (
  { callBotActions, threadActions, navigate, showToast, workspaceId }: JoinMeetingDeps,
  meeting: LinkedMeeting,
  earlier?: CallBotSession,
): Promise<void> => {
  const thread = await threadActions
    .getOrCreateForMeeting(meetingThreadRequest(meeting, workspaceId))
    .catch(logFailure(OPEN_THREAD_FAILED_TEXT))
  if (!thread) return showToast({ variant: "error", title: OPEN_THREAD_FAILED_TEXT })

  const joined = await joinCall({ meetingLink: meeting.meetingLink, threadId: thread.id }).catch(
    logFailure("useJoinMeeting: joinCall after thread create failed"),
  )
  const session = joined ?? earlier
  if (session) callBotActions.upsertSession(session)
  // Nothing else would tell the user that the call goes unrecorded.
  else showToast({ variant: "error", title: JOIN_FAILED_TEXT })
  navigate(toThread(joined?.threadId ?? thread.id, session && { sessionId: session.id }))
}

/** A meeting gets one bot: where one is there already, the user is taken to it. */
const joinOrReuse = async (deps: JoinMeetingDeps, meeting: LinkedMeeting): Promise<void> => {
  const active = await legacyCallBotsClient
    .listActiveSessions()
    .catch(logFailure("useJoinMeeting: listActiveSessions failed"))
  if (!active) return deps.showToast({ variant: "error", title: JOIN_FAILED_TEXT })
  const session = active.find(({ meetingLink }) => meetingLink === meeting.meetingLink)
  if (!session) return joinIntoMeetingThread(deps, meeting)

  const { id: sessionId, threadId } = session
  const existence = await threadExistence(threadId, deps.threadExists)
  if (existence === "phantom") {
    getAnalytics().trackEvent(PHANTOM_EVENT, {
      sessionId,
      phantomThreadId: threadId,
      source: "handleJoinMeeting.active",
    })
  }
  if (threadId === null || existence === "phantom") return joinIntoMeetingThread(deps, meeting, session)
  deps.callBotActions.upsertSession(session)
  deps.navigate(toThread(threadId, { sessionId }))
}

/** The backend makes the thread. The dialog stays open when the join fails, so that the link can be corrected. */
const joinIntoNewThread = async (deps: JoinMeetingDeps, meetingLink: string, title: string): Promise<void> => {
  const { workspaceId } = deps
  try {
    const body = { meetingLink, ...(title && { title }), ...(workspaceId && { workspaceId }) }
    const session = await joinCall(body)
    deps.callBotActions.upsertSession(session)
    const { threadId } = session
    if (threadId === null) deps.showToast({ variant: "error", title: ADD_FAILED_TEXT })
    else if (workspaceId)
      deps.navigate({ to: "/workspaces/$workspaceId/threads/$threadId", params: { workspaceId, threadId } })
    else deps.navigate(toThread(threadId))
    deps.setAddOrvoModalOpen(false)
  } catch (error) {
    console.warn("Anchored join failed during Add Orvo confirm:", failureText(error))
    deps.showToast({ variant: "error", title: ADD_FAILED_TEXT })
  }
}

const addToCall = async (deps: JoinMeetingDeps, meetingLink: string, title: string): Promise<void> => {
  const { threadId } = deps
  if (threadId !== undefined) {
    const exists = await deps.threadExists(threadId).catch(logFailure("useJoinMeeting: threadExists check failed"))
    if (exists !== false) {
      void deps.callBotActions.joinCall({ meetingLink, threadId })
      return deps.setAddOrvoModalOpen(false)
    }
    getAnalytics().trackEvent(PHANTOM_EVENT, { phantomThreadId: threadId, source: "handleAddOrvoConfirm" })
  }
  await joinIntoNewThread(deps, meetingLink, title.trim())
}

export const useJoinMeeting = (deps: JoinMeetingDeps) => {
  const joining = useOneAtATime()
  const confirming = useOneAtATime()

  return {
    handleJoinMeeting: async (meeting: MeetingToJoin, { silent = false } = {}): Promise<void> => {
      if (!silent) deps.setMobileDrawerOpen(false)
      const { id, meetingLink } = meeting
      if (!meetingLink) return
      if (!silent) getAnalytics().trackEvent("meeting.join.clicked", { meetingId: id })
      const flowDeps = silent ? { ...deps, navigate: () => {} } : deps
      await joining(id, () => joinOrReuse(flowDeps, { ...meeting, meetingLink })).catch((error: unknown) => {
        console.warn("useJoinMeeting: session resolution failed", { error })
        deps.showToast({ variant: "error", title: JOIN_FAILED_TEXT })
      })
    },

    handleAddOrvoConfirm: (meetingLink: string, _intent: "transcribe", title = ""): Promise<void> =>
      confirming("confirm", () => addToCall(deps, meetingLink, title)),
  }
}
