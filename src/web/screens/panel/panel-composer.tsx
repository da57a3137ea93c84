import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { questionSequenceKey } from "#web/conversation/cards/question-sequence.ts"
import { ModalityComposer, type ModalityComposerProps } from "#web/conversation/composer/modality-composer.tsx"
import type { ThreadConversation } from "#web/conversation/engine/use-thread-conversation.ts"
import { type ThreadSendingOptions, useThreadSending } from "../thread/view/use-thread-sending.ts"

const QuestionSequenceCard = optionalOnDemand(
  async () => (await import("#web/conversation/cards/question-sequence-card.tsx")).QuestionSequenceCard,
)

interface Props extends ThreadSendingOptions, Pick<ModalityComposerProps, "prompts" | "stage" | "visiblePromptCount"> {
  readonly conversation: Pick<ThreadConversation, "agent" | "handleSend" | "handleSequenceSubmit">
  readonly isBusy: boolean
}

export const PanelComposer = (props: Props) => {
  const { conversation, isBusy, prompts = [], sequence, stage, visiblePromptCount } = props
  const { attachments, removeFile, selectFile, send } = useThreadSending(props)
  return (
    <>
      {sequence && (
        <QuestionSequenceCard
          key={questionSequenceKey(sequence)}
          sequence={sequence}
          onSubmit={conversation.handleSequenceSubmit}
          disabled={isBusy}
          // In a low panel it scrolls, so that the composer and the handle below it stay in view.
          className="min-h-0 overflow-y-auto"
        />
      )}
      <ModalityComposer
        onSend={send}
        onCancel={conversation.agent.cancel}
        isGenerating={conversation.agent.isGenerating}
        disabled={isBusy}
        attachments={attachments}
        onFileSelect={selectFile}
        onFileRemove={removeFile}
        offersDictation={false}
        prompts={prompts}
        visiblePromptCount={visiblePromptCount}
        stackedComposer={prompts.length > 0}
        stage={stage}
      />
    </>
  )
}
