import type { Schema } from "effect"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { ArtifactRef } from "#web/api/agent/agent-stream-event.ts"
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { GatedCall } from "#web/api/threads/approval-decision.ts"
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import type { Person } from "../../people/people-store.ts"
import type { Message, Thread } from "../../threads/thread-store.ts"
import type { World } from "../../world.ts"

/** One use of a tool, as the user sees it in the trace of a reply. */
export interface WorkStep {
  readonly toolName: string
  readonly label: string
  readonly args: Schema.JsonObject
  /** The connector or calendar that answered. */
  readonly provider?: string
  readonly sources?: ReadonlyArray<ConnectorSourceRef>
}

/** What the assistant knows of the message that it answers. */
export interface Turn {
  readonly world: World
  readonly person: Person
  readonly thread: Thread
  /** Empty when the assistant opens the conversation. */
  readonly text: string
  readonly timeZone: string | undefined
  /** Whatever reads the world for this turn adds its step, so the trace can't claim more than was done. */
  readonly steps: Array<WorkStep>
}

/** What a reply has left behind. */
export interface Saved {
  readonly artifacts?: ReadonlyArray<ArtifactRef>
  readonly agendaRef?: Message["agendaRef"]
}

/** A tool call that waits for the user's decision. */
export interface HeldCall {
  readonly call: GatedCall
  /** The reply once the call is allowed. */
  readonly run: (turn: Turn) => Reply
}

export interface Reply {
  /** Markdown. */
  readonly text: string
  /** For a thread that has none yet. */
  readonly title?: string
  readonly actions?: ReadonlyArray<ConversationalAction>
  readonly heldCall?: HeldCall
  /** It couldn't do what was asked: the connector is not to be had, or `tool` is turned off. */
  readonly unmet?: { readonly provider: ConnectorProvider; readonly tool?: string }
  /** It used no tool: small talk, a question, or why it can't help. */
  readonly isRemark?: boolean
  /** The skill that it followed. */
  readonly skillId?: string
  /** The reply's writes. They wait for its end, so that a stopped or failed turn leaves nothing behind. */
  readonly save?: () => Saved | void
}
