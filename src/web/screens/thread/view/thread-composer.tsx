import type { ReactNode } from "react"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { questionSequenceKey } from "#web/conversation/cards/question-sequence.ts"
import { DropOverlayOnDemand } from "#web/conversation/composer/attachments/drop-overlay-on-demand.ts"
import { useWindowFileDrop } from "#web/conversation/composer/attachments/use-window-file-drop.ts"
import { FinePrint } from "#web/conversation/composer/fine-print.tsx"
import { ModalityComposer } from "#web/conversation/composer/modality-composer.tsx"
import type { ComposerPrompt } from "#web/conversation/composer/prompts/composer-prompt.ts"
import type { ThreadConversation } from "#web/conversation/engine/use-thread-conversation.ts"
import type { ThreadCall } from "../call/thread-call.ts"
import { type ThreadSendingOptions, useThreadSending } from "./use-thread-sending.ts"

const QuestionSequenceCard = optionalOnDemand(
  async () => (await import("#web/conversation/cards/question-sequence-card.tsx")).QuestionSequenceCard,
)

interface Props extends ThreadSendingOptions {
  readonly threadId: string
  readonly conversation: Pick<ThreadConversation, "agent" | "handleSend" | "handleSequenceSubmit">
  readonly call: Pick<ThreadCall, "composerStage" | "recordPracticeAction">
  readonly isBusy: boolean
  readonly prompts: ReadonlyArray<ComposerPrompt>
  readonly visiblePromptCount: number
  readonly guidance: ReactNode
  readonly leadingSlot: ReactNode
}

/** The foot of a thread. Key it by the thread, so that no draft or file goes into another one. */
export const ThreadComposer = (props: Props) => {
  const { call, conversation, isBusy, prompts, sequence, threadId } = props
  const { agent, handleSequenceSubmit } = conversation
  const { attachments, removeFile, selectFile, send } = useThreadSending(props)
  const { isDragging } = useWindowFileDrop((files) => files.forEach(selectFile))

  return (
    <div data-composer-foot className="shrink-0 px-4 pb-3 md:px-10 @max-md/conversation:px-4">
      <DropOverlayOnDemand isDragging={isDragging} />
      <div className="mx-auto flex max-w-document flex-col gap-3">
        {sequence && (
          <QuestionSequenceCard
            key={questionSequenceKey(sequence)}
            sequence={sequence}
            onSubmit={handleSequenceSubmit}
            disabled={isBusy}
          />
        )}
        {props.guidance}
        <ModalityComposer
          onSend={send}
          onCancel={agent.cancel}
          isGenerating={agent.isGenerating}
          disabled={isBusy}
          attachments={attachments}
          onFileSelect={selectFile}
          onFileRemove={removeFile}
          connectOfferThreadId={threadId}
          prompts={prompts}
          visiblePromptCount={props.visiblePromptCount}
          stackedComposer={prompts.length > 0}
          stage={call.composerStage ?? undefined}
          leadingSlot={props.leadingSlot}
        />
        <FinePrint className="-mt-1" />
      </div>
    </div>
  )
}
