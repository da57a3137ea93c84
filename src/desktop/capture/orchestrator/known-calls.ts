import { Effect, Option } from "effect"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import { linksMatch, provablyDifferentCall } from "#contract/meeting-link/meeting-key.ts"
import { sanitizeMeetingLinkForStorage } from "#contract/meeting-link/stored-link.ts"
import { logInfo, NONE, orWarn } from "../../common/log-lines.ts"
import { logSafeLink } from "../../common/log-safe-url.ts"
import type { CallIdentity } from "./call-identity.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import type { StartInput } from "./start-core.ts"

/** How long a call is remembered after its end. Meeting apps may close a call's window and open it again. */
const QUARANTINE_MS = 30_000
/** Longer than the detector takes to notice that the call has ended, which is why most recordings break off. */
const FIRST_RETRY_MS = 3000
const MAX_RETRY_MS = 30_000
/** A recording that lasted this long before it broke off doesn't count as a failed attempt. */
const STABLE_MS = 10_000
/** For a call whose window the SDK never reports as closed. Its link may be that of tomorrow's call. */
const MAX_ON_HOLD_MS = 12 * 3_600_000

/** The call isn't to be recorded automatically, usually because the user doesn't want that. */
export interface Refusal {
  /** The backend refuses to save the call. It may accept it from a restarted app, which may have been updated. */
  readonly isByBackend: boolean
  readonly at: number
  /** The number of the latest start intent at that time. A newer one allows recording the call after all. */
  readonly intentSeq: number
}

/** What is remembered about a call for as long as it is open, whatever becomes of the SDK, its windows and its link. */
export interface KnownCall {
  readonly links: Set<string>
  readonly windowIds: Set<string>
  /** The user who was signed in when the call began, or the first to sign in during it. Null until then. */
  ownerId: string | null
  refusal: Refusal | null
  /** Set once it is decided that the call is recorded. After a failure or an interruption, it is started so again. */
  start: StartInput | null
  /** After a long sleep, only a call in the same window is recorded as the rest of this one. */
  hasSleptSinceStart: boolean
  /** The meeting that the call was found to be, and when, if its recording mode keeps it from being recorded here. */
  unrecordedMeeting: { readonly calendarEventId: string; readonly foundAtMs: number } | null
  /** When its running recording began. */
  startedAtMs: number | null
  /** Attempts to record the call that failed or broke off one after the other. */
  failures: number
  nextAttemptAtMs: number
  /** Null while the call is open. */
  endedAtMs: number | null
  /** False if the SDK has only stopped reporting the call, because it was restarted or reports another one. */
  isEndConfirmed: boolean
}

const newCall = (known: Partial<KnownCall> = {}): KnownCall => ({
  links: new Set(),
  windowIds: new Set(),
  ownerId: null,
  refusal: null,
  start: null,
  hasSleptSinceStart: false,
  unrecordedMeeting: null,
  startedAtMs: null,
  failures: 0,
  nextAttemptAtMs: -Infinity,
  endedAtMs: null,
  isEndConfirmed: false,
  ...known,
})

type Deps = Pick<
  OrchestratorDeps,
  "callIntents" | "currentUserId" | "meetingDetector" | "monotonicNowMs" | "now" | "refusedCallsStore" | "runFork"
>

/** Remembers each open call with its owner and with what the user decided about it. */
export const makeKnownCalls = (deps: Deps) => {
  const { callIntents, currentUserId, meetingDetector, monotonicNowMs: now, refusedCallsStore, runFork } = deps
  let calls: ReadonlyArray<KnownCall> = []
  let tracked: KnownCall | null = null
  /** The tracked call was reported without a link, so it is taken for the refused one just before it. */
  let isPresumed = false

  const isOnHold = ({ windowIds }: KnownCall) => [...windowIds].some((id) => meetingDetector.isWindowOpen(id))

  const isExpired = (call: KnownCall): boolean => {
    if (call.endedAtMs === null) return false
    const age = now() - call.endedAtMs
    return age > QUARANTINE_MS && (age > MAX_ON_HOLD_MS || !isOnHold(call))
  }

  const dropExpired = () => {
    const expired = calls.filter(isExpired)
    calls = calls.filter((call) => !expired.includes(call))
    // Of a call that ended while the app was closed, nothing else removes the refusal.
    if (expired.some(({ refusal }) => refusal !== null)) storeRefusals()
  }

  const learn = (call: KnownCall, { meetingLink, recallWindowId }: CallIdentity) => {
    const isNewLink = meetingLink !== null && !call.links.has(meetingLink)
    if (meetingLink !== null) call.links.add(meetingLink)
    if (recallWindowId !== null) call.windowIds.add(recallWindowId)
    // A restarted SDK may give the call's window another id.
    if (isNewLink && call.refusal !== null) storeRefusals()
  }

  /** Compares the windows only until the call's end, because the same window may then show another one. */
  const isSame = ({ meetingLink, recallWindowId }: CallIdentity, call: KnownCall) =>
    [...call.links].some((link) => linksMatch(link, meetingLink)) ||
    (!call.isEndConfirmed && recallWindowId !== null && call.windowIds.has(recallWindowId))

  const find = (identity: CallIdentity): KnownCall | undefined => {
    dropExpired()
    const { meetingLink } = identity
    const mayBeSame = ({ endedAtMs, isEndConfirmed, refusal }: KnownCall) =>
      meetingLink === null &&
      (refusal !== null || !isEndConfirmed) &&
      (endedAtMs === null || now() - endedAtMs <= QUARANTINE_MS)
    return calls.find((call) => isSame(identity, call)) ?? calls.find(mayBeSame)
  }

  const add = (): KnownCall => {
    const call = newCall()
    calls = [...calls, call]
    return call
  }

  /** The link is known now. If it is another one than the refused call's, this is a new call. */
  const settlePresumption = (refused: KnownCall, { meetingLink, recallWindowId }: CallIdentity) => {
    isPresumed = false
    const links = [...refused.links]
    if (links.length === 0 || !links.every((link) => provablyDifferentCall(link, meetingLink))) return
    if (recallWindowId !== null) refused.windowIds.delete(recallWindowId)
    refused.endedAtMs = now()
    refused.isEndConfirmed = true
    tracked = add()
    storeRefusals()
  }

  /** The call that the detector tracks. The SDK may have corrected its link since it was detected. */
  const current = (): KnownCall | null => {
    const meeting = meetingDetector.currentMeeting()
    if (meeting === null || tracked === null) return null
    if (isPresumed && meeting.meetingLink !== null) settlePresumption(tracked, meeting)
    learn(tracked, meeting)
    const isSameWindow = tracked.start?.call?.recallWindowId === meeting.recallWindowId
    if (tracked.hasSleptSinceStart && !isSameWindow) tracked.start = null
    tracked.ownerId ??= currentUserId()
    return tracked
  }

  const endAllBut = (open: KnownCall | null) => {
    for (const call of calls) if (call !== open) call.endedAtMs ??= now()
  }

  /** An update or a crash may restart the app during the call. */
  const storeRefusals = () => {
    const entries = calls.flatMap(({ isEndConfirmed, links, ownerId, refusal, windowIds }) =>
      refusal === null || refusal.isByBackend || isEndConfirmed
        ? []
        : {
            userId: ownerId,
            links: [...links].flatMap((link) => sanitizeMeetingLinkForStorage(link) ?? []),
            windowIds: [...windowIds],
            refusedAt: refusal.at,
          },
    )
    runFork(refusedCallsStore.write(entries).pipe(orWarn("refused calls: persist failed", undefined)))
  }

  return {
    current,
    /** Whether the call's link, which the SDK may report later, can still show that the user hasn't refused it. */
    isRefusalPresumed: (): boolean => isPresumed,

    restore: refusedCallsStore.read.pipe(
      Effect.map(Option.getOrElse(() => [])),
      orWarn("refused calls: read failed", []),
      Effect.map((stored) => {
        calls = stored
          .filter(({ refusedAt }) => deps.now() - refusedAt < MAX_ON_HOLD_MS)
          .map(({ links, refusedAt, userId, windowIds }) =>
            newCall({
              links: new Set(links),
              windowIds: new Set(windowIds),
              ownerId: userId,
              refusal: { isByBackend: false, at: refusedAt, intentSeq: callIntents.lastArmedSeq() },
            }),
          )
      }),
    ),

    noteDetected: (meeting: DetectedMeeting): void => {
      const call = find(meeting) ?? add()
      isPresumed = call.refusal !== null && !isSame(meeting, call)
      // The next call may have the same link, or none yet.
      if (meeting.recallWindowId === null || !call.windowIds.has(meeting.recallWindowId)) call.unrecordedMeeting = null
      call.endedAtMs = null
      call.isEndConfirmed = false
      learn(call, meeting)
      tracked = call
      endAllBut(call)
      // The end of a call removes its refusal from the store.
      if (call.refusal !== null) storeRefusals()
    },

    noteEnded: (meeting: DetectedMeeting): void => {
      const ended = tracked
      tracked = null
      endAllBut(null)
      if (ended === null) return
      learn(ended, meeting)
      // The next call on this link is another one, unless the user refused this one and its window opens again.
      ended.start = null
      ended.unrecordedMeeting = null
      ended.isEndConfirmed = true
      if (ended.refusal !== null) storeRefusals()
      else if (!isOnHold(ended)) calls = calls.filter((call) => call !== ended)
    },

    /** The SDK has been restarted, and reports the open calls again. Those that it doesn't report have ended. */
    expectReports: (): void => {
      tracked = null
      endAllBut(null)
    },

    /** Keeps the call from being recorded automatically until it ends. */
    refuse: (call: KnownCall, isByBackend = false): void => {
      call.refusal = { isByBackend, at: deps.now(), intentSeq: callIntents.lastArmedSeq() }
      call.start = null
      storeRefusals()
      const [link] = call.links
      const [windowId] = call.windowIds
      runFork(
        logInfo(`The ${isByBackend ? "backend refuses" : "user doesn't want"} this call to be recorded`, {
          meetingHost: logSafeLink(link ?? null),
          windowId: windowId ?? NONE,
        }),
      )
    },

    /** If the start fails, it is repeated without deciding or asking again. */
    noteStart: (start: StartInput): void => {
      if (tracked !== null) tracked.start = start
    },

    /** The start can never succeed. The ordinary rules decide about the call again. */
    forgetStart: ({ generation }: StartInput): void => {
      if (tracked?.start?.generation === generation) tracked.start = null
    },

    /** Another call may have begun in the same room meanwhile. */
    noteLongSleep: (): void => {
      for (const call of calls) call.hasSleptSinceStart = true
    },

    /** Makes the call that of the user who is recording it, even if they had refused that before. */
    noteStarted: (call: KnownCall, start: StartInput, userId: string | null): void => {
      call.ownerId = userId
      isPresumed = false
      if (call.refusal !== null) {
        call.refusal = null
        storeRefusals()
      }
      call.start = start
      call.hasSleptSinceStart = false
      call.startedAtMs = now()
    },

    /** An attempt to record the current call has failed or broken off. The next one comes after a pause. */
    noteFailure: (): void => {
      const call = current()
      if (call === null) return
      if (call.startedAtMs !== null && now() - call.startedAtMs > STABLE_MS) call.failures = 0
      call.startedAtMs = null
      call.nextAttemptAtMs = now() + Math.min(FIRST_RETRY_MS * 2 ** call.failures++, MAX_RETRY_MS)
    },

    find,
  }
}
