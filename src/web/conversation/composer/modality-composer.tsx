import { memo } from "react"
import type { MessageComposerProps } from "./composer-props.ts"
import { MessageComposer } from "./message-composer.tsx"

type NotForThreads = "className" | "placeholder" | "onFileAttachClick" | "takesCarriedSkill"

export interface ModalityComposerProps extends Omit<
  MessageComposerProps,
  NotForThreads | "stackedLayout" | "connectOffers"
> {
  readonly stackedComposer?: boolean | undefined
  readonly connectOfferThreadId?: string | undefined
}

/**
 * The composer of a thread screen; text is the only modality. Memoised, because the screen renders with every streamed
 * token: give it callbacks and lists that keep their identity.
 */
export const ModalityComposer = memo(function ModalityComposer(props: ModalityComposerProps) {
  const { stackedComposer, connectOfferThreadId: threadId, ...rest } = props
  return (
    <MessageComposer {...rest} stackedLayout={stackedComposer} connectOffers={threadId ? { threadId } : undefined} />
  )
})
