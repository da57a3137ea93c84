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
 * The events of each stream. `messages` is addressed to a thread, `transcript`, `participants`, `whisper` and `summary`
 * to a call, and all others to a user.
 */
export interface EventOf {
  readonly session: SessionEvent
  readonly threads: UserThreadEvent
  readonly dataSources: DataSourceEvent
  readonly artifacts: ArtifactChangedEvent
  readonly context: ContextChangedEvent
  /** Internal: for each change, the library publishes `artifacts` events to the users who can see the entry. */
  readonly entries: EntryChange
  /** Internal: addressed to an e-mail address. `npm start` prints the invitations. */
  readonly mails: InvitationMail
  readonly messages: ThreadEventFrame
  readonly transcript: TranscriptSegmentMessage
  readonly participants: ParticipantEventMessage
  readonly whisper: WhisperFrame
  readonly summary: SummaryStatusEvent
  /** Internal: for the modules that react to the start and end of calls. */
  readonly calls: { readonly type: "started" | "ended"; readonly call: Call }
  /** Internal: the assistant requests a run of an automation. */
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
    /** Lets one module react to another's events without a dependency. The callback runs synchronously in `publish`. */
    on: <Name extends keyof EventOf>(stream: Name, react: (event: EventOf[Name], to: string) => void): void =>
      void reactions.push((message) => {
        if (message.stream === stream) react(message.event as EventOf[Name], message.to)
      }),
    /** Subscribes immediately, not at the first read, so that a client misses nothing after the response headers. */
    eventsTo: <Name extends keyof EventOf>(to: string, stream: Name) =>
      Effect.map(PubSub.subscribe(sent), (subscription) =>
        Stream.fromSubscription(subscription).pipe(
          Stream.filter((message) => message.to === to && message.stream === stream),
          Stream.map(({ event }) => event as EventOf[Name]),
        ),
      ),
  }
}

/** The dependencies of every store. */
export interface StoreDeps {
  readonly now: () => number
  readonly publish: ReturnType<typeof makeEvents>["publish"]
  readonly after: Timers["after"]
}

/** For streams whose frames have the form `{type, data}`. */
export const enveloped =
  <const Type extends string>(type: Type) =>
  <Data, E>(events: Stream.Stream<Data, E>) =>
    Stream.map(events, (data) => ({ type, data }))
