/*
 * Keeps threads in one in-memory array and changes them in place, so a `Thread` that a caller
 * holds shows later writes. Events go to two kinds of recipient: the "threads" stream of the
 * owner, for lists, and the "messages" stream of the thread's own id, for open conversations.
 * Creation, read marks, pins and messages each have their own rules about time, which the methods
 * apply before they publish.
 */
import { randomUUID } from "node:crypto"
import { ThreadId, type UserId } from "#contract/common/identifiers.ts"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { MessageWire } from "#web/api/threads/message.ts"
import { calendarThreadKey } from "#web/api/threads/thread-key.ts"
import type { ThreadStatus } from "#web/api/threads/thread.ts"
import type { StoreDeps } from "../events.ts"
import { type Owned, removeFrom } from "../ownership.ts"
import { isoTime } from "../time.ts"

/**
 * Leaves out the ids that follow from the thread, so they are added only when messages are sent to
 * clients.
 */
export type Message = Omit<MessageWire, "organizationId" | "threadId">

export interface Thread extends Owned {
  readonly id: ThreadId
  readonly externalKey: string | null
  readonly createdAt: string
  /** Oldest first. */
  readonly messages: Array<Message>
  title: string
  /** Whether the title is a placeholder, which the first reply replaces. */
  isUntitled: boolean
  /** Whether the thread can be opened but isn't listed, like the conversation of an automation's run. */
  readonly isUnlisted: boolean
  workspaceId: string | null
  status: ThreadStatus
  updatedAt: string
  /** The time of creation until there is a message. */
  lastMessageAt: string
  lastReadAt: string
  /** Whether the assistant has written since `lastReadAt`. */
  unread: boolean
  /**
   * The time of the pin, or null if the thread isn't pinned.
   */
  pinnedAt: string | null
}

/**
 * Gives every optional field an explicit null, so callers of `addMessage` pass only what differs.
 */
const BARE_MESSAGE = {
  modality: "text",
  artifactIds: null,
  sourceRefs: null,
  toolCalls: null,
  actions: null,
  attachments: null,
  resumesMessageId: null,
  agendaRef: null,
  postedBy: null,
} as const

/** Stores threads and their messages. Each write publishes the matching event to the thread's owner. */
export const makeThreadStore = ({ now, publish }: StoreDeps) => {
  // `all` exposes this same array, so readers see additions and removals without asking again.
  const threads: Array<Thread> = []

  const listChanged = (to: UserId, workspaceListChanged: boolean) =>
    publish({ to, stream: "threads", event: { type: "thread_list_changed", workspaceListChanged } })

  // Fields that the caller passes win over the defaults. All times start at `createdAt`, so a
  // backdated thread doesn't look recently active.
  const addThread = (fields: Pick<Thread, "ownerId" | "title"> & Partial<Thread>): Thread => {
    const { createdAt = isoTime(now()), ownerId, title } = fields
    const thread: Thread = {
      id: ThreadId.make(randomUUID()),
      externalKey: null,
      messages: [],
      isUntitled: false,
      isUnlisted: false,
      workspaceId: null,
      status: "active",
      createdAt,
      updatedAt: createdAt,
      lastMessageAt: createdAt,
      lastReadAt: createdAt,
      unread: false,
      pinnedAt: null,
      ...fields,
    }
    threads.push(thread)
    // Unlisted threads are stored but not announced, since no list has to change.
    if (thread.isUnlisted) return thread
    const created = { threadId: thread.id, title, createdAt }
    const event = { type: "thread_list_changed", workspaceListChanged: thread.workspaceId !== null, created } as const
    publish({ to: ownerId, stream: "threads", event })
    return thread
  }

  return {
    all: threads,
    add: addThread,
    listChanged,

    /** Returns the user's thread for a calendar event, or creates it. Each participant has their own. */
    forMeeting: (calendarEventId: string, fields: Pick<Thread, "ownerId" | "title" | "workspaceId">) => {
      const externalKey = calendarThreadKey(calendarEventId)
      // The owner is part of the match because participants of one event share the same key.
      const held = threads.find((thread) => thread.ownerId === fields.ownerId && thread.externalKey === externalKey)
      return { thread: held ?? addThread({ ...fields, externalKey }), created: held === undefined }
    },

    change: (thread: Thread, change: Partial<Pick<Thread, "status" | "title" | "workspaceId">>): void => {
      const wasInWorkspace = thread.workspaceId !== null
      // Must run before `Object.assign`, while `thread.title` is still the old title. A change
      // without a title, or with the same one, keeps the flag; a different title clears it for
      // good.
      thread.isUntitled &&= (change.title ?? thread.title) === thread.title
      Object.assign(thread, change, { updatedAt: isoTime(now()) })
      // Moving a thread out of a workspace also changes that workspace's list, so the state before
      // the change counts as well.
      listChanged(thread.ownerId, wasInWorkspace || thread.workspaceId !== null)
    },

    giveTitle: (thread: Thread, title: string): void => {
      // Clears the flag even if the title is the same, and unlike `change` leaves `updatedAt`
      // alone.
      Object.assign(thread, { title, isUntitled: false })
      publish({ to: thread.ownerId, stream: "threads", event: { type: "thread_titled", threadId: thread.id, title } })
    },

    remove: (thread: Thread): void => {
      removeFrom(threads, thread)
      listChanged(thread.ownerId, thread.workspaceId !== null)
    },

    setPinned: (thread: Thread, pinned: boolean): void => {
      // Pinning again keeps the first time, so a repeated request doesn't move the thread among
      // the pinned ones.
      thread.pinnedAt = pinned ? (thread.pinnedAt ?? isoTime(now())) : null
      publish({ to: thread.ownerId, stream: "threads", event: { type: "pins_changed" } })
    },

    /** The read mark is never moved back, nor into the future. */
    markRead: (thread: Thread, upTo = now()): void => {
      // With a mark at 10:00 and a clock at 10:05, an `upTo` of 10:10 gives 10:05 and one of 09:00
      // gives 10:00.
      const lastReadAt = isoTime(Math.max(Date.parse(thread.lastReadAt), Math.min(upTo, now())))
      thread.lastReadAt = lastReadAt
      // Compares ISO times as text, so both need the same format. A reply written exactly at the
      // mark counts as read.
      thread.unread = thread.messages.some(({ createdAt, role }) => role === "assistant" && createdAt > lastReadAt)
      const event = { type: "thread_read", threadId: thread.id, lastReadAt } as const
      publish({ to: thread.ownerId, stream: "threads", event })
    },

    addMessage: (thread: Thread, fields: Pick<Message, "content" | "role"> & Partial<Message>): Message => {
      // `fields` comes last so that a caller can set `createdAt`, as the seeding does.
      const message = { ...BARE_MESSAGE, id: randomUUID(), createdAt: isoTime(now()), ...fields }
      const fromOrvo = message.role === "assistant"
      thread.messages.push(message)
      // Takes the new message's time even if it is earlier than the previous one, so backdated
      // messages must be added oldest first.
      thread.lastMessageAt = message.createdAt
      // A user's message never clears the flag; `markRead` does that.
      thread.unread ||= fromOrvo
      const event = {
        type: "thread_activity",
        threadId: thread.id,
        lastMessageAt: message.createdAt,
        fromOrvo,
      } as const
      publish({ to: thread.ownerId, stream: "threads", event })
      // The second event goes to the thread's id rather than the owner's, and carries only the id
      // of the message.
      publish({ to: thread.id, stream: "messages", event: { type: "message_end", messageId: message.id } })
      return message
    },

    /** Returns the updated message, and makes open screens reload it. */
    changeActions: (
      thread: Thread,
      messageId: string,
      change: (action: ConversationalAction, index: number) => ConversationalAction,
    ): Message | undefined => {
      const place = thread.messages.findIndex(({ id }) => id === messageId)
      const held = thread.messages[place]
      // An unknown id gives place -1 and so undefined. In that case, or if the message has no
      // actions, nothing is changed or published.
      if (!held?.actions) return held
      // Puts a new object in the same place, so a message read earlier keeps its old actions.
      thread.messages[place] = { ...held, actions: held.actions.map(change) }
      publish({ to: thread.id, stream: "messages", event: { type: "system_event", messageId } })
      return thread.messages[place]
    },
  }
}
export type ThreadStore = ReturnType<typeof makeThreadStore>
