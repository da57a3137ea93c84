import type { ReactNode } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DropOverlayOnDemand } from "../composer/attachments/drop-overlay-on-demand.ts"
import { MessageComposer } from "../composer/message-composer.tsx"
import { type NewThreadStarter, QuickPrompts } from "./quick-prompts.tsx"
import { startComposerProps, useStartThread } from "./use-start-thread.ts"

interface Props {
  readonly workspaceId?: string | null
  readonly headerAction?: ReactNode
}

export const NewThreadPanel = ({ workspaceId = null, headerAction }: Props) => {
  const start = useStartThread(workspaceId)
  if (!start.isOnboardingComplete) return null

  const startWithPrompt = ({ key, label }: NewThreadStarter) => {
    getAnalytics().trackEvent("quick_prompt.selected", { key, surface: "new_thread", state: "none" })
    void start.startThread({ initialMessage: label })
  }

  return (
    <div className="flex flex-1 flex-col">
      <h1 className="sr-only">New thread</h1>
      <DropOverlayOnDemand isDragging={start.isDragging} />
      <div className="flex h-14 shrink-0 items-center justify-end px-5 max-md:hidden md:px-6">{headerAction}</div>
      <div className="flex flex-1 items-center justify-center p-5">
        <QuickPrompts onSelect={startWithPrompt} disabled={start.isCreating} />
      </div>
      <div data-composer-foot className="px-4 pb-4 md:px-10 md:pb-6">
        <MessageComposer {...startComposerProps(start)} className="mx-auto max-w-document" takesCarriedSkill />
      </div>
    </div>
  )
}
