import type { SendToPage } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { AuthDiagnosticPayload } from "#contract/session/session-state.ts"
import { makeLogger } from "../../common/logger.ts"
import type { RunFork } from "../../common/run-fork.ts"

export const MAX_BUFFERED_AUTH_DIAGNOSTICS = 20

export interface AuthDiagnosticsBufferDeps {
  readonly sendToMainWindow: SendToPage
  readonly runFork: RunFork
}

/** Buffers auth diagnostics until a page listens. A page does so before it asks for the session's state. */
export const makeAuthDiagnosticsBuffer = ({ runFork, sendToMainWindow }: AuthDiagnosticsBufferDeps) => {
  const logger = makeLogger(runFork)
  let buffered: Array<AuthDiagnosticPayload> | "ended" = []
  let hasWarned = false

  const send = (diagnostic: AuthDiagnosticPayload) => sendToMainWindow(IpcChannel.AuthDiagnostic, diagnostic)

  return {
    sendAuthDiagnostic: (diagnostic: AuthDiagnosticPayload): void => {
      if (buffered === "ended") {
        send(diagnostic)
      } else if (buffered.length < MAX_BUFFERED_AUTH_DIAGNOSTICS) {
        buffered.push(diagnostic)
      } else if (!hasWarned) {
        hasWarned = true
        logger.warn("dropping buffered auth diagnostic: buffer full", { stage: diagnostic.stage })
      }
    },
    flushAuthDiagnostics: (): void => {
      const held = buffered === "ended" ? [] : buffered
      buffered = "ended"
      for (const diagnostic of held) send(diagnostic)
    },
  }
}
