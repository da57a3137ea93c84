import { useAtomSet } from "@effect/atom-react"
import { useCallPanel } from "../bots/use-call-panel.ts"
import { addOrvoModalOpenAtom } from "../bots/add-orvo-modal-state.ts"
import { CaptureEntryButton, type CaptureEntryContext } from "./capture-entry-button.tsx"

/** A page's button that starts transcribing, or opens the shell's dialog for adding the bot to a call. */
export const CallEntry = ({ context }: { readonly context: CaptureEntryContext }) => {
  const setAddOrvoModalOpen = useAtomSet(addOrvoModalOpenAtom)
  return (
    <CaptureEntryButton
      context={context}
      hasActiveSession={useCallPanel().activeSessionId !== null}
      onAddOrvoToCall={() => setAddOrvoModalOpen(true)}
    />
  )
}
