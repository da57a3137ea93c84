import { Effect, PubSub, Stream } from "effect"
import type { SessionEvent } from "#contract/session/session-event.ts"
import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import type { ArtifactChangedEvent } from "#web/api/artifacts/artifact-events.ts"
import type { SummaryStatusEvent } from "#web/api/assistance/call-summary.ts"
import type { ParticipantEventMessage } from "#web/api/calls/live-participant.ts"
import type { DataSourceEvent } from "#web/api/connectors/data-source-tools.ts"
import type { ContextChangedEvent } from "#web/api/context/context-item.ts"
import type { ThreadEventFrame, UserThreadEvent } from "#web/api/threads/thread-events.ts"
import type { StoredAutomation } from "./automations/automation-store.ts"
import type { Subject } from "./automations/subjects.ts"
import type { Call } from "./calls/call.ts"
import type { WhisperFrame } from "./companion/companion-store.ts"
import type { EntryChange } from "./library/entry.ts"
import type { InvitationMail } from "./team/invitation-store.ts"
import type { Timers } from "./timers.ts"

/**
 * What each stream carries.
 * `messages` goes to a thread, `transcript`, `participants`, `whisper` and `summary` to a call, the rest to a user.
 */
export interface EventOf {
  readonly session: SessionEvent
  readonly threads: UserThreadEvent
  readonly dataSources: DataSourceEvent
  readonly artifacts: ArtifactChangedEvent
  readonly context: ContextChangedEvent
  /** Reaches no client: the library tells each change to those who may see the entry, on `artifacts`. */
  readonly entries: EntryChange
  /** Reaches no client: it goes to an e-mail address, and `npm start` prints it. */
  readonly mails: InvitationMail
  readonly messages: ThreadEventFrame
  readonly transcript: TranscriptSegmentMessage
  readonly participants: ParticipantEventMessage
  readonly whisper: WhisperFrame
  readonly summary: SummaryStatusEvent
  /** Reaches no client: it is for the subjects that react to a call. */
  readonly calls: { readonly type: "started" | "ended"; readonly call: Call }
  /** Reaches no client: the assistant asks for a run of an automation. */
  readonly runRequests: { readonly automation: StoredAutomation; readonly subject: Subject }
}

type Sent = {
  readonly [Name in keyof EventOf]: { readonly to: string; readonly stream: Name; readonly event: EventOf[Name] }
}[keyof EventOf]

export const makeEvents = () => {
  const sent = Effect.runSync(PubSub.unbounded<Sent>())
  const reactions: Array<(message: Sent) => void> = []
  return {
    publish: (message: Sent): void => {
      PubSub.publishUnsafe(sent, message)
      for (const react of reactions) react(message)
    },
    /** How one subject follows another without being known to it. Runs within the write that caused the event. */
    on: <Name extends keyof EventOf>(stream: Name, react: (event: EventOf[Name], to: string) => void): void =>
      void reactions.push((message) => {
        if (message.stream === stream) react(message.event as EventOf[Name], message.to)
      }),
    /** Listens at once, not when the stream is first read: who has the answer's head misses nothing after it. */
    eventsTo: <Name extends keyof EventOf>(to: string, stream: Name) =>
      Effect.map(PubSub.subscribe(sent), (subscription) =>
        Stream.fromSubscription(subscription).pipe(
          Stream.filter((message) => message.to === to && message.stream === stream),
          Stream.map(({ event }) => event as EventOf[Name]),
        ),
      ),
  }
}

/** What every store of the world stands on. */
export interface StoreDeps {
  readonly now: () => number
  readonly publish: ReturnType<typeof makeEvents>["publish"]
  readonly after: Timers["after"]
}

/** For the streams whose frames are `{type, data}`. */
export const enveloped =
  <const Type extends string>(type: Type) =>
  <Data, E>(events: Stream.Stream<Data, E>) =>
    Stream.map(events, (data) => ({ type, data }))
