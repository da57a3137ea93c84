import { clipped } from "#contract/common/text.ts"
import type { MeetingThreadRequest } from "#web/api/threads/thread-requests.ts"
import type { MeetingInfo } from "./meeting-info.ts"

export const OPEN_THREAD_FAILED_TEXT = "Unable to open meeting thread"

const MAX_THREAD_TITLE_LENGTH = 1024

/** A calendar event's title may be empty or very long; the backend accepts neither for a thread. */
export const meetingThreadRequest = (
  { id, title }: Pick<MeetingInfo, "id" | "title">,
  workspaceId: string | undefined,
): MeetingThreadRequest => ({
  calendarEventId: id,
  title: clipped(title.trim(), MAX_THREAD_TITLE_LENGTH) || "Untitled meeting",
  workspaceId: workspaceId ?? null,
})

export interface MeetingThread {
  readonly id: string
  readonly created: boolean
}

/** What meetings need of the thread actions. */
export interface MeetingThreadActions {
  readonly getOrCreateForMeeting: (request: MeetingThreadRequest) => Promise<MeetingThread>
}

export interface ThreadSearch {
  readonly initialMessage?: string
  /** The call that the thread's companion follows. */
  readonly sessionId?: string
}

export type ThreadDestination =
  | {
      readonly to: "/threads/$threadId"
      readonly params: { readonly threadId: string }
      readonly search?: ThreadSearch
    }
  | {
      readonly to: "/workspaces/$workspaceId/threads/$threadId"
      readonly params: { readonly workspaceId: string; readonly threadId: string }
    }

export type NavigateToThread = (destination: ThreadDestination) => void

export const toThread = (threadId: string, search?: ThreadSearch): ThreadDestination => ({
  to: "/threads/$threadId",
  params: { threadId },
  ...(search && { search }),
})
