/*
 * Puts a practice call port into the context that the thread hooks read, either one handed in
 * directly or, behind a feature flag, the one over the backend.
 */
import type { ReactNode } from "react"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import { NO_PRACTICE_CALL_PORT, type PracticeCallPort, PracticeCallPortContext } from "./practice-call-port.ts"
import { usePracticeCallPort } from "./use-practice-call-port.ts"

interface Props {
  readonly children: ReactNode
}

export const PracticeCallPortContextProvider = ({ port, children }: Props & { readonly port: PracticeCallPort }) => (
  <PracticeCallPortContext value={port}>{children}</PracticeCallPortContext>
)

/** Without the flag no thread is a practice call, and nothing is requested. */
export const PracticeCallPortProvider = ({ children }: Props) => {
  const isEnabled = useFeatureFlag(FEATURE_FLAGS.ENABLE_CONVERSATIONAL_ONBOARDING)
  // Called whatever the flag says, since a hook can't be conditional. Building the port sends
  // nothing by itself.
  const port = usePracticeCallPort()
  return (
    <PracticeCallPortContextProvider port={isEnabled ? port : NO_PRACTICE_CALL_PORT}>
      {children}
    </PracticeCallPortContextProvider>
  )
}
