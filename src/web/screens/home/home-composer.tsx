import { useState } from "react"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { codeOnDemand } from "#web/base/code-on-demand.tsx"
import { startComposerProps, type ThreadStart } from "#web/conversation/new-thread/use-start-thread.ts"

const composerCode = codeOnDemand(() => import("#web/conversation/composer/message-composer.tsx"))

/** Starts a thread. Its code loads after the day's meetings; until then a box of the same size stands in. */
export const HomeComposer = ({ start }: { readonly start: ThreadStart }) => {
  const [hasFailed, setFailed] = useState(false)
  const code = composerCode.useCode(!hasFailed, () => setFailed(true))
  if (!code) {
    return hasFailed ? (
      <FailureNotice onRetry={() => setFailed(false)}>Couldn't load the message box.</FailureNotice>
    ) : (
      <div aria-hidden className="h-12.5 rounded-large border border-input bg-card" />
    )
  }
  return <code.MessageComposer {...startComposerProps(start)} />
}
