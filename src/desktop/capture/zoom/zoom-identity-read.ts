/*
 * Performs one read of a call's identity from the Zoom app, and hands out its two results as soon
 * as each is known. `start` runs the work in a detached task: it copies the invite link, settles
 * the discovery, then reads the topic in what is left of the same budget. The steps leave their
 * results in shared variables, from which `finish` logs a summary and decides on the report,
 * however the work ended. `stop` can come at any moment, and releases the waiting tasks with empty
 * results.
 */
import { Clock, Effect, type Fiber } from "effect"
import { meetingKey } from "#contract/meeting-link/meeting-key.ts"
import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { sanitizeMeetingLinkForStorage } from "#contract/meeting-link/stored-link.ts"
import {
  type ZoomIdentityNativeFailure,
  type ZoomIdentityReadFailure,
  zoomIdentityYieldsEvidence,
  type ZoomTitleReadOutcome,
} from "#contract/meetings/zoom-identity.ts"
import { logInfo, logWarning } from "../../common/log-lines.ts"
import { makeOneShot, type OneShot } from "./one-shot.ts"
import type { ZoomMeetingIdentityBindings } from "./zoom-meeting-identity-bindings.ts"

export interface TopicRead {
  readonly outcome: ZoomTitleReadOutcome
  /** Null for every outcome but "ok". */
  readonly title: string | null
}

export const UNREAD_TOPIC: TopicRead = { outcome: "unavailable", title: null }
export const TIMED_OUT_TOPIC: TopicRead = { outcome: "timeout", title: null }

/** The first result of a read: the link. The topic may still be pending. */
export interface Discovery {
  readonly zoomLink: string | null
  /**
   * Judged by the link alone, so it stays false when the topic is found later.
   */
  readonly yieldedEvidence: boolean
  readonly pendingTopic: OneShot<TopicRead>
}

export interface UnreadFailures {
  readonly linkFailure: ZoomIdentityReadFailure | null
  readonly topicFailure: ZoomIdentityReadFailure | null
}

export interface ZoomIdentityRead {
  /** Starts the read in its own task, which outlives the caller. */
  readonly start: Effect.Effect<void>
  /** Interrupts the read without waiting for that. Tasks that wait for its results get empty ones. */
  readonly stop: () => void
  /** Returns a discovery without a link if reading the link takes longer than the limit. */
  readonly awaitDiscovery: (limitMs: number) => Effect.Effect<Discovery>
}

interface LinkStep {
  readonly link: string | null
  readonly failure: ZoomIdentityReadFailure | null
  /**
   * Null when the copy timed out, because no answer came that could tell.
   */
  readonly clipboardHoldMs: number | null
}

interface TopicStep {
  readonly topic: TopicRead
  readonly failure: ZoomIdentityReadFailure | null
}

/**
 * The work compares its step with this very object to recognise its own timeout, so a copy with
 * the same fields wouldn't do.
 */
const LINK_TIMED_OUT: LinkStep = { link: null, failure: "timeout", clipboardHoldMs: null }
const TOPIC_TIMED_OUT: TopicStep = { topic: TIMED_OUT_TOPIC, failure: "timeout" }

/**
 * Reasons without an entry, such as "native_error", become the outcome "error".
 */
const OUTCOME_BY_REASON: Partial<Record<ZoomIdentityNativeFailure, ZoomTitleReadOutcome>> = {
  topic_not_visible: "absent",
  zoom_not_running: "not_running",
  accessibility_denied: "denied",
  platform_unsupported: "unavailable",
  deadline_exhausted: "timeout",
}

const topicOutcomeOf = (reason: ZoomIdentityNativeFailure): ZoomTitleReadOutcome => OUTCOME_BY_REASON[reason] ?? "error"

/** Checks the copied text, because it may be what was on the clipboard before. */
const linkFailureOf = (link: string | null): ZoomIdentityReadFailure | null => {
  if (meetingKey(link) === null) return "link_names_no_meeting"
  // A Google Meet link does name a meeting and passes the first check, so the platform has to be
  // checked too.
  return detectMeetingPlatform(link) === "zoom" ? null : "link_not_zoom"
}

export const discoveryOf = (zoomLink: string | null, pendingTopic: OneShot<TopicRead>): Discovery => ({
  zoomLink,
  yieldedEvidence: zoomIdentityYieldsEvidence(zoomLink, null),
  pendingTopic,
})

/** Starts the timer before the step, so that this limit wins over an equally long one inside the step. */
const within = <A>(limitMs: number, timedOut: A, step: Effect.Effect<A>): Effect.Effect<A> =>
  Effect.raceFirst(Effect.as(Effect.sleep(limitMs), timedOut), step)

const copyLink = (bindings: ZoomMeetingIdentityBindings, deadlineAtMs: number): Effect.Effect<LinkStep> =>
  Effect.match(bindings.copyInviteLink(deadlineAtMs), {
    // Turns the failure into a plain step, so a link that can't be read doesn't keep the topic
    // from being read.
    onFailure: ({ clipboardHoldMs, reason }) => ({ link: null, failure: reason, clipboardHoldMs }),
    onSuccess: (copied) => {
      const link = sanitizeMeetingLinkForStorage(copied.link)
      const failure = linkFailureOf(link)
      return { link: failure === null ? link : null, failure, clipboardHoldMs: copied.clipboardHoldMs }
    },
  })

const readTopic = (bindings: ZoomMeetingIdentityBindings, deadlineAtMs: number): Effect.Effect<TopicStep> =>
  Effect.match(bindings.readMeetingTopic(deadlineAtMs), {
    onFailure: ({ reason }) => ({ topic: { outcome: topicOutcomeOf(reason), title: null }, failure: reason }),
    onSuccess: (text): TopicStep => {
      // A blank topic counts as absent, but not as a failure: the read itself worked.
      const title = text.trim() || null
      return { topic: { outcome: title === null ? "absent" : "ok", title }, failure: null }
    },
  })

/** Reads from the Zoom app which meeting a call is: first its link, then its topic, within one time budget. */
export const makeZoomIdentityRead = ({
  bindings,
  budgetMs,
  onUnread,
  sdkLink,
}: {
  readonly bindings: ZoomMeetingIdentityBindings
  readonly budgetMs: number
  readonly sdkLink: string | null
  /** Called when a completed read has found neither a link nor a topic. */
  readonly onUnread: (failures: UnreadFailures) => void
}): ZoomIdentityRead => {
  const discovery = makeOneShot<Discovery>()
  const topic = makeOneShot<TopicRead>()
  const recallMeetingKey = meetingKey(sdkLink)
  let task: Fiber.Fiber<void> | undefined
  let released = false
  let startedAtMs: number | null = null
  let linkStep: LinkStep | null = null
  let topicStep: TopicStep | null = null
  let disagreement = false

  const work = Effect.gen(function* () {
    // The read may have been stopped before its task began.
    if (released) return
    startedAtMs = yield* Clock.currentTimeMillis
    // Both steps share this deadline: with a budget of 5,000 ms, a copy that takes 1,000 leaves
    // 4,000 for the topic.
    const deadlineAtMs = startedAtMs + budgetMs
    linkStep = yield* within(budgetMs, LINK_TIMED_OUT, copyLink(bindings, deadlineAtMs))

    const zoomMeetingKey = meetingKey(linkStep.link)
    // With only one link known there is nothing to compare, so that isn't a disagreement.
    disagreement = zoomMeetingKey !== null && recallMeetingKey !== null && zoomMeetingKey !== recallMeetingKey
    if (disagreement) {
      const keys = { zoomMeetingKey, recallMeetingKey }
      yield* logWarning("The Zoom invite link and the recording SDK's link name different meetings", keys)
    }
    // Settled before the topic is read, so that callers get the link without waiting for the
    // topic.
    discovery.settle(discoveryOf(linkStep.link, topic))

    // A timer may fire a millisecond early according to the clock.
    const leftMs = linkStep === LINK_TIMED_OUT ? 0 : deadlineAtMs - (yield* Clock.currentTimeMillis)
    const step =
      leftMs > 0 ? yield* within(leftMs, TOPIC_TIMED_OUT, readTopic(bindings, deadlineAtMs)) : TOPIC_TIMED_OUT
    // If a stop has already settled the topic, `topicStep` stays null, and `finish` then logs
    // "released" and reports nothing.
    if (topic.peek() !== null) return
    topicStep = step
    topic.settle(step.topic)
  })

  const settleWhatIsPending = (link: string | null) => {
    // Settling keeps the first value, so after a completed read both calls change nothing.
    discovery.settle(discoveryOf(link, topic))
    topic.settle(TIMED_OUT_TOPIC)
  }

  const finish = Effect.gen(function* () {
    // Stands in for the failure of a step that stored no result. A step that did finish before the
    // stop keeps its own.
    const unsettled = released ? "released" : "timeout"
    const link = linkStep?.link ?? null
    const title = topicStep?.topic.title ?? null
    settleWhatIsPending(link)
    const failures: UnreadFailures = {
      linkFailure: linkStep ? linkStep.failure : unsettled,
      topicFailure: topicStep ? topicStep.failure : unsettled,
    }
    const yieldedEvidence = zoomIdentityYieldsEvidence(link, title)
    yield* logInfo("Zoom meeting identity read", {
      zoomLinkRead: link !== null,
      zoomTopicRead: title !== null,
      ...failures,
      clipboardHoldMs: linkStep?.clipboardHoldMs ?? null,
      totalMs: startedAtMs === null ? 0 : (yield* Clock.currentTimeMillis) - startedAtMs,
      disagreement,
      yieldedEvidence,
      released,
    })
    // Without a topic step the read was cut short, and finding nothing then says nothing about the
    // call.
    if (!yieldedEvidence && topicStep) onUnread(failures)
  })

  const stop = () => {
    // Set before anything is settled, because settling resumes the waiting tasks at once, and
    // `finish` reads this flag.
    released = true
    settleWhatIsPending(null)
    task?.interruptUnsafe()
  }

  return {
    start: Effect.map(Effect.forkDetach(Effect.ensuring(work, finish), { startImmediately: true }), (fiber) => {
      task = fiber
      // The work starts before `task` is assigned, so a stop during that first stretch had no task
      // to interrupt. Stopping again interrupts it now.
      if (released) stop()
    }),
    stop,
    awaitDiscovery: (limitMs) =>
      Effect.timeoutOrElse(discovery.await, {
        duration: limitMs,
        // Only this caller gives up. The shared discovery stays unsettled, so others can still get
        // the link, and the topic can still be awaited through this result.
        orElse: () => Effect.succeed(discoveryOf(null, topic)),
      }),
  }
}
