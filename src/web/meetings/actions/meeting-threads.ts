import type { MeetingThreadRequest } from "#web/api/threads/thread-requests.ts"

export const OPEN_THREAD_FAILED_TEXT = "Unable to open meeting thread"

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
