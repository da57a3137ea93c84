import type { ReactNode } from "react"
import type { ComposerPrompt } from "#web/conversation/composer/prompts/composer-prompt.ts"
import { PromptChipRow } from "#web/conversation/composer/prompts/prompt-chip-row.tsx"
import type { useThreadLiveCall } from "#web/conversation/thread/use-thread-live-call.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"

const LiveCallStarters = optionalOnDemand(async () => (await import("./live-call-starters.tsx")).LiveCallStarters)

interface Props {
  /** Null until it is known. */
  readonly liveCall: ReturnType<typeof useThreadLiveCall> | null
  readonly prompts: ReadonlyArray<ComposerPrompt>
  readonly guidance: ReactNode
  /** Where calls have a panel beside the thread, the greeting comes with prompts. */
  readonly onStarterSelect: ((prompt: string) => void) | undefined
}

/** The middle of a thread without messages. A thread without a call has nothing to say there. */
export const EmptyConversation = ({ guidance, liveCall, onStarterSelect, prompts }: Props) => {
  const hasLiveCall = liveCall?.hasLiveCall ?? false
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-6 p-5">
      {liveCall?.canRender && (
        <>
          {hasLiveCall && !guidance && <h2 className="text-center type-greeting text-balance">{liveCall.heading}</h2>}
          {prompts.length > 0 ? (
            <div className="flex w-full max-w-document *:justify-center">
              <PromptChipRow prompts={prompts} visibleCount={2} />
            </div>
          ) : (
            (guidance ?? (hasLiveCall && onStarterSelect && <LiveCallStarters onSelect={onStarterSelect} />))
          )}
        </>
      )}
    </div>
  )
}
