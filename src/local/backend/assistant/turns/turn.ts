import type { Schema } from "effect"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { ArtifactRef } from "#web/api/agent/agent-stream-event.ts"
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { GatedCall } from "#web/api/threads/approval-decision.ts"
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import type { Person } from "../../people/people-store.ts"
import type { Message, Thread } from "../../threads/thread-store.ts"
import type { World } from "../../world.ts"

/** A use of a tool, as shown in the trace of a reply. */
interface WorkStep {
  readonly toolName: string
  readonly label: string
  readonly args: Schema.JsonObject
  /** The connector or calendar that was used. */
  readonly provider?: string
  readonly sources?: ReadonlyArray<ConnectorSourceRef>
}

/** The message that the assistant answers, with its context. */
export interface Turn {
  readonly world: World
  readonly person: Person
  readonly thread: Thread
  /** Empty when the assistant opens the conversation. */
  readonly text: string
  readonly timeZone: string | undefined
  /** Functions that read data for this turn add a step here, so that the trace shows exactly what was done. */
  readonly steps: Array<WorkStep>
}

/** What a reply has written. */
interface Saved {
  readonly artifacts?: ReadonlyArray<ArtifactRef>
  readonly agendaRef?: Message["agendaRef"]
}

/** A tool call that waits for the user's decision. */
export interface HeldCall {
  readonly call: GatedCall
  /** Makes the call once it is allowed, and returns the reply. */
  readonly run: (turn: Turn) => Reply
}

export interface Reply {
  /** Markdown. */
  readonly text: string
  /** The title for a thread that doesn't have one yet. */
  readonly title?: string
  readonly actions?: ReadonlyArray<ConversationalAction>
  readonly heldCall?: HeldCall
  /** Set if the request couldn't be carried out, because the connector isn't available or `tool` is turned off. */
  readonly unmet?: { readonly provider: ConnectorProvider; readonly tool?: string }
  /** Whether the reply used no tool: small talk, a question, or the reason why it can't help. */
  readonly isRemark?: boolean
  /** The skill that was used. */
  readonly skillId?: string
  /** Carries out the reply's writes. Called at its end, so that a stopped or failed turn writes nothing. */
  readonly save?: () => Saved | void
}
