/*
 * Merges the user's running calls and the transcripts of ended ones into one list, and lets
 * callers pick from it. Building the list leaves no trace; readCalls applies a selection to it and
 * adds a step to the turn for each call picked. The lookups for a single call go through it too,
 * so they add at most one step.
 */
import { hasEnded, isPractice, UNTITLED_CALL } from "../../calls/call.ts"
import { type SpokenLine, spokenLines } from "../../companion/reading/spoken-lines.ts"
import type { Artifact } from "../../library/library-store.ts"
import type { Turn } from "../turns/turn.ts"
import { type Account, mentions } from "./accounts.ts"

/** A call that has a transcript. */
export interface HeardCall {
  readonly title: string
  /**
   * For a running call, the time at which the list was built, not the call's start. For an ended
   * one, when its artifact was created.
   */
  readonly at: number
  readonly threadId: string | null
  readonly isLive: boolean
  /** The transcript. Never empty. */
  readonly lines: ReadonlyArray<SpokenLine>
}

/**
 * Reads "[Ann] [0:01:05]: Hello" as speaker Ann, 65 seconds and the words "Hello". Lines of any
 * other form are skipped, so heardCalls drops a transcript without a single match.
 */
const TRANSCRIPT_LINE = /^\[([^\]]+)\] \[(\d+):(\d+):(\d+)\]: (.+)$/gm

const fromTranscript = ({ person }: Turn, { createdAt, name, text, threadId }: Artifact): HeardCall => ({
  title: name.replace(/^Transcript — /, ""),
  at: createdAt,
  threadId,
  isLive: false,
  lines: [...text.matchAll(TRANSCRIPT_LINE)].map(([, speaker, hours, minutes, seconds, words]) => ({
    speaker: speaker!,
    isBuyer: speaker !== person.name,
    text: words!,
    seconds: Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds),
  })),
})

export const liveCalls = ({ person, world }: Turn) =>
  world.calls.all().filter((call) => call.ownerId === person.id && !isPractice(call) && !hasEnded(call, world.now()))

/** The user's calls, latest first. An ended call is known only as long as its transcript is in the library. */
export const heardCalls = (turn: Turn): ReadonlyArray<HeardCall> => {
  const { person, world } = turn
  const live = liveCalls(turn).map((call) => ({
    title: call.title ?? UNTITLED_CALL,
    at: world.now(),
    threadId: call.threadId,
    isLive: true,
    lines: spokenLines(world, call),
  }))
  const ended = world.library.artifacts
    .filter(({ kind, ownerId }) => kind === "transcript" && ownerId === person.id)
    .map((artifact) => fromTranscript(turn, artifact))
  // The sort is stable: at equal times, running calls stay ahead of ended ones, and the artifact
  // that is later in the library comes first.
  return [...live, ...ended.toReversed()]
    .filter(({ lines }) => lines.length > 0)
    .toSorted((one, other) => other.at - one.at)
}

export const isCallWith = ({ lines, title }: HeardCall, account: Account): boolean =>
  mentions(title, account) || lines.some(({ speaker }) => mentions(speaker, account))

/** The calls that `pick` selects, latest first. */
export const readCalls = (turn: Turn, pick: (calls: ReadonlyArray<HeardCall>) => ReadonlyArray<HeardCall>) => {
  const found = pick(heardCalls(turn))
  for (const { title } of found) {
    turn.steps.push({ toolName: "read_call_transcript", label: `Reading the call “${title}”`, args: { title } })
  }
  return found
}

/**
 * Cuts the list inside the selection, not afterwards: if three calls match, only the latest is
 * recorded as read.
 */
export const lastCallWith = (turn: Turn, account: Account): HeardCall | undefined =>
  readCalls(turn, (calls) => calls.filter((call) => isCallWith(call, account)).slice(0, 1))[0]

/** The thread's own call, else any running call. */
export const callInProgress = (turn: Turn): HeardCall | undefined =>
  readCalls(turn, (calls) =>
    [...calls.filter(({ threadId }) => threadId === turn.thread.id), ...calls.filter(({ isLive }) => isLive)].slice(
      0,
      1,
    ),
  )[0]
