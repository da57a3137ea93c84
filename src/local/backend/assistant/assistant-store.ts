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

/** Long enough for a client whose watchdog fires to still find the reply. */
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
    // What the connected CRM, mailbox and Drive hold.
    deals: [] as Array<Deal>,
    drafts: [] as Array<MailDraft>,
    /** The paragraphs of each user's notes document, by their id. */
    driveNotes: new Map<string, ReadonlyArray<string>>(),
    /** By the id of the message that asks for the approval. */
    checkpoints: new Map<string, Checkpoint>(),
    /** By message id. */
    feedback: new Map<string, FeedbackView>(),
    /** What each suggestion that the user has acted on led them to connect, by its id. */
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

    /** For a thread that is deleted. */
    forgetThread: (threadId: string): void => {
      runningIn(threadId)?.end({ _tag: "canceled" })
      attachments.delete(threadId)
    },

    /** With their text, which messages don't keep. Oldest first. */
    attachmentsIn: (threadId: string): ReadonlyArray<MessageAttachmentInput> => attachments.get(threadId) ?? [],
    keepAttachments: (threadId: string, files: ReadonlyArray<MessageAttachmentInput>): void => {
      const held = new Map(attachments.get(threadId)?.map((file) => [file.contentRecordId, file]))
      for (const file of files) {
        // A retry from a page that didn't send the file names it without its text.
        const extractedText = file.extractedText || (held.get(file.contentRecordId)?.extractedText ?? "")
        held.delete(file.contentRecordId)
        held.set(file.contentRecordId, { ...file, extractedText })
      }
      attachments.set(threadId, [...held.values()])
    },
  }
}
