import { useLayoutEffect } from "react"
import { TranscriptProbe } from "#web/companion/prompts/transcript-probe.ts"
import type { ThreadCall } from "./thread-call.ts"
import { type ThreadCallOptions, useThreadCall } from "./use-thread-call.ts"

export interface ThreadCallHostProps extends ThreadCallOptions {
  readonly onChange: (call: ThreadCall) => void
}

/** Draws nothing. It follows the call for a screen that doesn't wait for this code. */
export const ThreadCallHost = ({ onChange, ...options }: ThreadCallHostProps) => {
  const call = useThreadCall(options)
  useLayoutEffect(() => onChange(call))
  return call.probe && <TranscriptProbe {...call.probe} />
}
