import { Clock, Duration, Effect } from "effect"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import { matchMeetingIdentity } from "#contract/meeting-link/meeting-key.ts"
import { zoomIdentityYieldsEvidence } from "#contract/meetings/zoom-identity.ts"
import { makeOneShot } from "./one-shot.ts"
import {
  type Discovery,
  discoveryOf,
  makeZoomIdentityRead,
  TIMED_OUT_TOPIC,
  type TopicRead,
  UNREAD_TOPIC,
  type UnreadFailures,
  type ZoomIdentityRead,
} from "./zoom-identity-read.ts"
import type { ZoomMeetingIdentityBindings } from "./zoom-meeting-identity-bindings.ts"

export const DISCOVERY_BUDGET = Duration.seconds(5)

type Meeting = Pick<DetectedMeeting, "meetingLink" | "recallWindowId">

export interface MeetingIdentityResolver {
  readonly isSupported: boolean
  /** Uses the existing read of the same meeting, or replaces that of another one. */
  readonly discover: (meeting: Meeting) => Effect.Effect<Discovery>
  /** Like `discover`, but reads once more when a finished read has learned nothing. */
  readonly rediscoverIfUnyielded: (meeting: Meeting) => Effect.Effect<Discovery>
  readonly topic: (discovery: Discovery) => Effect.Effect<TopicRead>
  /** Null while the topic is pending. */
  readonly settledTopic: (discovery: Discovery) => TopicRead | null
  readonly release: () => void
}

/** Shared by the reads of one call, so that a failure to identify it is reported only once. */
interface UnreadToken {
  reported: boolean
}

interface HeldRead {
  identity: Meeting
  readonly read: ZoomIdentityRead
  readonly unread: UnreadToken
}

const settledTopic = ({ pendingTopic }: Discovery) => pendingTopic.peek()

/** Reads from the Zoom app which meeting a call is, if the recording SDK can't tell. One read runs at a time. */
export const makeMeetingIdentityResolver = ({
  bindings,
  budget = DISCOVERY_BUDGET,
  reportUnread,
}: {
  readonly bindings: ZoomMeetingIdentityBindings
  /** Starts the report and returns at once. */
  readonly reportUnread: (failures: UnreadFailures) => void
  readonly budget?: Duration.Input
}): MeetingIdentityResolver => {
  const budgetMs = Duration.toMillis(budget)
  let slot: HeldRead | null = null

  /**
   * Changes the slot before it stops the old read, because that resumes the tasks that wait for the read, and they
   * check the slot.
   */
  const replaceSlot = (next: HeldRead | null) => {
    const previous = slot
    slot = next
    previous?.read.stop()
  }

  const startRead = ({ meetingLink, recallWindowId }: Meeting, unread: UnreadToken) =>
    Effect.suspend(() => {
      const onUnread = (failures: UnreadFailures) => {
        if (unread.reported) return
        unread.reported = true
        reportUnread(failures)
      }
      const read = makeZoomIdentityRead({ bindings, budgetMs, sdkLink: meetingLink, onUnread })
      const held: HeldRead = { identity: { meetingLink, recallWindowId }, read, unread }
      replaceSlot(held)
      return Effect.as(read.start, held)
    })

  const findRead = (meeting: Meeting) =>
    Effect.suspend(() => {
      if (!slot || !matchMeetingIdentity(slot.identity, meeting)) return startRead(meeting, { reported: false })
      slot.identity = {
        meetingLink: meeting.meetingLink ?? slot.identity.meetingLink,
        recallWindowId: meeting.recallWindowId ?? slot.identity.recallWindowId,
      }
      return Effect.succeed(slot)
    })

  const rediscoverIfUnyielded = Effect.fnUntraced(function* (meeting: Meeting) {
    const begunAt = yield* Clock.currentTimeMillis
    const held = yield* findRead(meeting)
    const discovery = yield* held.read.awaitDiscovery(budgetMs)
    const leftMs = budgetMs - ((yield* Clock.currentTimeMillis) - begunAt)
    const topic = settledTopic(discovery)
    const learnedNothing = topic !== null && !zoomIdentityYieldsEvidence(discovery.zoomLink, topic.title)
    if (slot !== held || !learnedNothing || leftMs <= 0) return discovery
    const { read } = yield* startRead(meeting, held.unread)
    return yield* read.awaitDiscovery(leftMs)
  })

  return {
    isSupported: bindings.isSupported,
    discover: (meeting) => Effect.flatMap(findRead(meeting), ({ read }) => read.awaitDiscovery(budgetMs)),
    rediscoverIfUnyielded,
    topic: ({ pendingTopic }) =>
      Effect.timeoutOrElse(pendingTopic.await, { duration: budgetMs, orElse: () => Effect.succeed(TIMED_OUT_TOPIC) }),
    settledTopic,
    release: () => replaceSlot(null),
  }
}

export const makeUnsupportedMeetingIdentityResolver = (): MeetingIdentityResolver => {
  const pendingTopic = makeOneShot<TopicRead>()
  pendingTopic.settle(UNREAD_TOPIC)
  const discover = () => Effect.succeed(discoveryOf(null, pendingTopic))
  return {
    isSupported: false,
    discover,
    rediscoverIfUnyielded: discover,
    topic: () => Effect.succeed(UNREAD_TOPIC),
    settledTopic,
    release: () => {},
  }
}
