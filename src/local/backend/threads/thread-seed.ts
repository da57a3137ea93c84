import type { UserId } from "#contract/common/identifiers.ts"
import { isoTime, MINUTE_MS } from "../time.ts"
import type { ThreadStore } from "./thread-store.ts"
import type { WorkspaceStore } from "./workspace-store.ts"

interface Conversation {
  readonly title: string
  readonly minutesAgo: number
  readonly question: string
  readonly answer: string
  readonly workspace?: string
  readonly is?: "pinned" | "unread"
}

const CONVERSATIONS: ReadonlyArray<Conversation> = [
  {
    title: "Vessim Freight: pilot",
    minutesAgo: 40,
    is: "pinned",
    workspace: "Vessim Freight",
    question: "What is still open before the pilot review?",
    answer: "Their security team hasn't had its answers, and Ada hasn't named the number of depots.",
  },
  {
    title: "Q1 pipeline review",
    minutesAgo: 900,
    is: "pinned",
    question: "Which deals can still close this quarter?",
    answer: "Vessim Freight and the Pellowby renewal. Ostrel Health waits for its security review.",
  },
  {
    title: "Prep for security call",
    minutesAgo: 5,
    is: "unread",
    question: "What will Ostrel Health ask?",
    answer: "Where the data is kept, who can read it, and how long it stays after a contract ends.",
  },
  {
    title: "Pellowby renewal terms",
    minutesAgo: 60,
    workspace: "Renewals",
    question: "What did we offer Pellowby last year?",
    answer: "Forty seats for twelve months, with a price that holds if they renew before March.",
  },
  {
    title: "Follow-up to Tindral after the site visit",
    minutesAgo: 120,
    is: "unread",
    question: "Draft a short follow-up to Jonas.",
    answer: "Jonas, thank you for showing us around. Shall we go through the numbers tomorrow?",
  },
  {
    title: "Pricing objections this month",
    minutesAgo: 1500,
    question: "Which objection to the price came up most?",
    answer: "That a seat costs the same whether somebody uses it every day or once a month.",
  },
]

export const seedThreads = (
  { threads, workspaces }: { readonly threads: ThreadStore; readonly workspaces: WorkspaceStore },
  ownerId: UserId,
  now: number,
): void => {
  const ago = (minutes: number) => isoTime(now - minutes * MINUTE_MS)
  for (const { answer, is, minutesAgo, question, title, workspace: name } of CONVERSATIONS) {
    const createdAt = ago(minutesAgo + 1)
    const workspaceId = name ? workspaces.add({ ownerId, name, createdAt }).id : null
    const pinnedAt = is === "pinned" ? ago(minutesAgo) : null
    const thread = threads.add({ ownerId, title, createdAt, workspaceId, pinnedAt })
    threads.addMessage(thread, { role: "user", content: question, createdAt })
    threads.addMessage(thread, { role: "assistant", content: answer, createdAt: ago(minutesAgo) })
    if (is !== "unread") threads.markRead(thread)
  }
}
