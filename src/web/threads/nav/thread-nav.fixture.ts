import { Schema } from "effect"
import { type NavRecentThread, type ThreadNav, ThreadReadStateJson } from "#web/api/threads/thread-nav.ts"
import type { ThreadLogEvent } from "../events/thread-event-log.ts"

/** Times are given as small numbers. */
export const at = (time: number): string => new Date(time).toISOString()

export const recent = (id: string, time: number, unread = false): NavRecentThread => ({
  id,
  title: id,
  unread,
  workspaceId: null,
  lastMessageAt: at(time),
})

export const CURSOR = Schema.encodeSync(ThreadReadStateJson)({
  unread: false,
  lastMessageAt: new Date(0),
  id: "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a01",
})

export const navPage = (recents: ReadonlyArray<NavRecentThread>, nextCursor: string | null = null): ThreadNav => ({
  pinned: [],
  recents,
  nextCursor,
})

export const activity = (threadId: string, time: number, fromOrvo = true): ThreadLogEvent => ({
  type: "thread_activity",
  threadId,
  lastMessageAt: at(time),
  fromOrvo,
})
