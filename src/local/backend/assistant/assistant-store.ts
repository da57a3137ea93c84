import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { FeedbackView } from "#web/api/feedback/feedback.ts"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import type { StoreDeps } from "../events.ts"
import type { Owned } from "../ownership.ts"
import { MINUTE_MS } from "../time.ts"
import type { Deal } from "./knowledge/deal.ts"
import { type Generation, makeGeneration } from "./turns/generation.ts"
import { makeSwitches } from "./turns/switches.ts"
import type { HeldCall } from "./turns/turn.ts"

/** Long enough for a client to fetch the reply again after its stream has timed out. */
const REPLAY_KEPT_MS = 3 * MINUTE_MS

export interface Checkpoint extends HeldCall {
  readonly threadId: string
  readonly heldAt: number
  readonly timeZone: string | undefined
}

export interface MailDraft extends Owned {
  readonly to: string | null
  readonly subject: string
  readonly body: string
}

export const makeAssistantStore = ({ after }: StoreDeps) => {
  const generations = new Map<string, Generation>()
  const attachments = new Map<string, ReadonlyArray<MessageAttachmentInput>>()

  const runningIn = (threadId: string): Generation | undefined => {
    const generation = generations.get(threadId)
    return generation?.isRunning() ? generation : undefined
  }

  return {
    switches: makeSwitches(),
    // The contents of the connected CRM, mailbox and Drive.
    deals: [] as Array<Deal>,
    drafts: [] as Array<MailDraft>,
    /** The paragraphs of each user's notes document, by user id. */
    driveNotes: new Map<string, ReadonlyArray<string>>(),
    /** Pending approvals, by the id of the message that asks for them. */
    checkpoints: new Map<string, Checkpoint>(),
    /** Ratings, by message id. */
    feedback: new Map<string, FeedbackView>(),
    /** The connectors that the user has connected through each suggestion, by suggestion id. */
    suggestionOutcomes: new Map<string, Set<ConnectorProvider>>(),

    runningIn,
    /** The running generation, or one that has just ended. */
    replayableIn: (threadId: string): Generation | undefined => generations.get(threadId),
    forgetEndedIn: (threadId: string): void => void (runningIn(threadId) || generations.delete(threadId)),

    beginGeneration: (threadId: string): Generation => {
      const generation = makeGeneration()
      const forget = () => generations.get(threadId) === generation && generations.delete(threadId)
      generations.set(threadId, generation)
      void generation.ended.then(() => after(REPLAY_KEPT_MS, forget))
      return generation
    },

    /** Called when a thread is deleted. */
    forgetThread: (threadId: string): void => {
      runningIn(threadId)?.end({ _tag: "canceled" })
      attachments.delete(threadId)
    },

    /** The files sent in the thread, oldest first. Includes their text, which isn't stored in the messages. */
    attachmentsIn: (threadId: string): ReadonlyArray<MessageAttachmentInput> => attachments.get(threadId) ?? [],
    keepAttachments: (threadId: string, files: ReadonlyArray<MessageAttachmentInput>): void => {
      const held = new Map(attachments.get(threadId)?.map((file) => [file.contentRecordId, file]))
      for (const file of files) {
        // If the message is retried by a page that didn't upload the file, the request doesn't include its text.
        const extractedText = file.extractedText || (held.get(file.contentRecordId)?.extractedText ?? "")
        held.delete(file.contentRecordId)
        held.set(file.contentRecordId, { ...file, extractedText })
      }
      attachments.set(threadId, [...held.values()])
    },
  }
}
