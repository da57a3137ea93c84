import { memo, useLayoutEffect } from "react"
import { TranscriptProbe } from "#web/companion/prompts/transcript-probe.ts"
import type { ThreadCall } from "./thread-call.ts"
import { type ThreadCallOptions, useThreadCall } from "./use-thread-call.ts"

export interface ThreadCallHostProps extends ThreadCallOptions {
  readonly onChange: (call: ThreadCall) => void
}

/**
 * Follows the call and reports it by `onChange`, so that the screen needn't wait for this code. Memoised like
 * `ThreadToolsHost`, which renders again for each report.
 */
export const ThreadCallHost = memo(function ThreadCallHost({ onChange, ...options }: ThreadCallHostProps) {
  const call = useThreadCall(options)
  useLayoutEffect(() => onChange(call))
  return call.probe && <TranscriptProbe {...call.probe} />
})
