/** An approved call usually begins within this time. */
export const SKILL_WRITE_SETTLE_MS = 4000

/** The screen's state when a decision's button was pressed. */
export interface SkillWriteClick {
  readonly threadId: string
  readonly sends: number
  readonly turns: number
  readonly isGenerating: boolean
}

export interface SkillWriteTracking {
  /**
   * "decided": the turn that carries out the write is awaited. "sending": another turn runs first. "running": the turn
   * with the write runs.
   */
  readonly phase: "idle" | "decided" | "sending" | "running"
  /** How many sends belong to the time before the decision. A later one has a turn of its own. */
  readonly baseline: number
  /** How many turns come before the write's, besides those that the user sends. */
  readonly otherTurns: number
  /** The baselines of writes that were approved meanwhile. */
  readonly queue: ReadonlyArray<number>
  /** No turn began in time. */
  readonly hasWaited: boolean
  readonly sends: number
  readonly turns: number
  readonly isGenerating: boolean
  /** When to read the skills even if no turn has ended. */
  readonly dueAt: number | null
  /** Each increase asks for one read of the skills. */
  readonly refreshes: number
}

export type SkillWriteEvent =
  | { readonly type: "sent" | "due" | "left" }
  | { readonly type: "generating"; readonly isGenerating: boolean }
  | {
      readonly type: "decided"
      readonly click: SkillWriteClick
      readonly isSkillWrite: boolean
      readonly isThisThread: boolean
    }

export const NO_SKILL_WRITES: SkillWriteTracking = {
  phase: "idle",
  baseline: 0,
  otherTurns: 0,
  queue: [],
  hasWaited: false,
  sends: 0,
  turns: 0,
  isGenerating: false,
  dueAt: null,
  refreshes: 0,
}

const refreshed = (held: SkillWriteTracking): SkillWriteTracking => ({ ...held, refreshes: held.refreshes + 1 })

const takeQueued = (held: SkillWriteTracking, dueAt: number): SkillWriteTracking => {
  const [next, ...queue] = held.queue
  if (next === undefined) return { ...held, phase: "idle" }
  const baseline = Math.max(next, held.baseline)
  return { ...held, phase: "decided", baseline, otherTurns: 0, queue, hasWaited: false, dueAt }
}

const afterDecision = (
  held: SkillWriteTracking,
  { click, isSkillWrite, isThisThread }: Extract<SkillWriteEvent, { type: "decided" }>,
  dueAt: number,
): SkillWriteTracking => {
  const { hasWaited, phase } = held
  const isAwaited = phase === "decided" || phase === "sending"
  // The turn that goes on after this decision writes no skill.
  if (!isSkillWrite) return isThisThread && isAwaited ? { ...held, otherTurns: held.otherTurns + 1 } : held
  if (!isThisThread) return { ...held, dueAt: held.dueAt ?? dueAt }
  if (phase === "running" || (isAwaited && !hasWaited)) return { ...held, queue: [...held.queue, click.sends] }
  if (phase === "sending") return { ...held, hasWaited: false }
  const isSameTurn = click.isGenerating && held.isGenerating && held.turns === click.turns
  const otherTurns = (phase === "idle" ? 0 : held.otherTurns) + (isSameTurn ? 1 : 0)
  return { ...held, phase: "decided", baseline: click.sends, otherTurns, hasWaited: false, dueAt }
}

const afterTurn = (held: SkillWriteTracking, dueAt: number): SkillWriteTracking => {
  if (held.phase === "running") return takeQueued(refreshed(held), dueAt)
  if (held.phase !== "sending") return held
  return held.hasWaited
    ? { ...refreshed(held), phase: "idle", queue: [], dueAt: null }
    : { ...refreshed(held), phase: "decided", dueAt }
}

/** Also for a turn that was running when the write was approved. */
const matchTurn = (held: SkillWriteTracking): SkillWriteTracking => {
  if (held.phase !== "decided" || !held.isGenerating) return held
  if (held.sends > held.baseline) return { ...held, phase: "sending", baseline: held.baseline + 1, dueAt: null }
  if (held.otherTurns > 0) return { ...held, phase: "sending", otherTurns: held.otherTurns - 1, dueAt: null }
  return { ...held, phase: "running", dueAt: null }
}

const apply = (held: SkillWriteTracking, event: SkillWriteEvent, dueAt: number): SkillWriteTracking => {
  switch (event.type) {
    case "sent":
      return { ...held, sends: held.sends + 1 }
    case "decided":
      return afterDecision(held, event, dueAt)
    case "generating": {
      const { isGenerating } = event
      if (isGenerating === held.isGenerating) return held
      if (isGenerating) return { ...held, isGenerating, turns: held.turns + 1 }
      return afterTurn({ ...held, isGenerating }, dueAt)
    }
    case "due": {
      const read = refreshed({ ...held, dueAt: null })
      if (held.phase !== "decided") return read
      return held.queue.length > 0 ? takeQueued(read, dueAt) : { ...read, hasWaited: true, otherTurns: 0 }
    }
    case "left": {
      const isDone = held.phase === "idle" || (held.phase === "decided" && held.hasWaited)
      return { ...held, phase: "idle", queue: [], dueAt: held.dueAt ?? (isDone ? null : dueAt) }
    }
  }
}

/**
 * Tells when the list of skills must be read again, because an approved call has changed it. Only the call's own turn
 * carries out the write, and nothing names that turn: it is told by its place among the turns that follow the decision.
 */
export const nextSkillWrites = (held: SkillWriteTracking, event: SkillWriteEvent, now: number): SkillWriteTracking =>
  matchTurn(apply(held, event, now + SKILL_WRITE_SETTLE_MS))
