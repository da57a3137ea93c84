import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

export interface ThreadPrompt {
  readonly key: "research_attendees" | "deal_status"
  readonly label: string
  /** The prompt isn't offered once this work exists. */
  readonly produces?: "preparation"
}

export type PromptState = "meeting_upcoming" | "meeting_upcoming_not_recorded" | "meeting_ended" | "none"

export const THREAD_PROMPTS: Readonly<Record<PromptState, ReadonlyArray<ThreadPrompt>>> = {
  meeting_upcoming: [{ key: "research_attendees", label: "Research the attendees", produces: "preparation" }],
  meeting_ended: [{ key: "deal_status", label: "Where does this deal stand?" }],
  meeting_upcoming_not_recorded: [],
  none: [],
}

export interface StageFacts {
  readonly stage: "upcoming" | "live" | "ended" | null
  readonly notRecorded: boolean
  readonly stageBeganAt: string | null
  /** Null while they load. */
  readonly messages: ReadonlyArray<DisplayMessage> | null
  /** The kinds of work that exist already. Null while that is unknown. */
  readonly work: ReadonlySet<string> | null
  readonly hasEmptyArea: boolean
  readonly questionSequenceOpen: boolean
}

const promptStateOf = ({ notRecorded, stage }: StageFacts): PromptState => {
  if (stage === "upcoming") return notRecorded ? "meeting_upcoming_not_recorded" : "meeting_upcoming"
  return stage === "ended" ? "meeting_ended" : "none"
}

const isAskedSince = (start: string | null, { createdAt, role }: DisplayMessage): boolean =>
  role === "user" && (!createdAt || start === null || Date.parse(createdAt) >= Date.parse(start))

/** The quick prompts before and after a meeting, and where they go. They end with the user's first message of a stage. */
export const stagePromptsOf = (facts: StageFacts) => {
  const { hasEmptyArea, messages, questionSequenceOpen, stageBeganAt, work } = facts
  const state = promptStateOf(facts)
  const surface: "empty_area" | "shelf" = hasEmptyArea && messages?.length === 0 ? "empty_area" : "shelf"
  const isOffering =
    messages !== null && !questionSequenceOpen && !messages.some((message) => isAskedSince(stageBeganAt, message))
  const isNeeded = ({ produces }: ThreadPrompt) => !produces || (work !== null && !work.has(produces))
  return { state, surface, prompts: isOffering ? THREAD_PROMPTS[state].filter(isNeeded) : [] }
}
