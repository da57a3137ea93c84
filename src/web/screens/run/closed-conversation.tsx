import { FinePrint } from "#web/conversation/composer/fine-print.tsx"
import { MessageComposer } from "#web/conversation/composer/message-composer.tsx"

interface Props {
  readonly note: string
  readonly placeholder: string
}

/** In place of the conversation of a run that can't be answered, now or at all. */
export const ClosedConversation = ({ note, placeholder }: Props) => (
  <>
    <div className="flex-1 px-4 py-6 md:px-10">
      <p className="mx-auto max-w-document type-body text-muted-foreground">{note}</p>
    </div>
    <div data-composer-foot className="shrink-0 px-4 pb-3 md:px-10">
      <div className="mx-auto flex max-w-document flex-col gap-3">
        <MessageComposer
          disabled
          isGenerating={false}
          placeholder={placeholder}
          onSend={() => {}}
          onCancel={() => {}}
        />
        <FinePrint />
      </div>
    </div>
  </>
)
