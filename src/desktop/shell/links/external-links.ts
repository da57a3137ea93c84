import { randomUUID } from "node:crypto"
import { Effect } from "effect"
import { buildDesktopAuthStartUrl } from "#contract/session/desktop-auth.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { AuthDiagnosticPayload } from "#contract/session/session-state.ts"
import { logSafeUrl } from "../../common/log-safe-url.ts"
import { makeLogger } from "../../common/logger.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { SystemBrowser } from "../../platform/system-browser.ts"
import type { WindowManager } from "../windows/window-manager.ts"
import { type ConfirmDropReason, type ConfirmSink, makeConfirmSink } from "./confirm-sink.ts"
import { decideExternalOpen, type ExternalOpenVia, isTrustedOsSettingsUrl } from "./external-open-decision.ts"
import { authSafeListEntry } from "./safe-list.ts"

const DROP_MESSAGES: Readonly<Record<ConfirmDropReason, string>> = {
  "queue-at-capacity": "[desktop] confirm dropped — queue at capacity",
  "orphaned-on-recovery": "[desktop] confirm dropped — orphaned by renderer remount",
}

export interface ExternalLinksDeps {
  readonly systemBrowser: SystemBrowser
  readonly windowManager: Pick<WindowManager, "reveal" | "send">
  readonly appOrigin: string
  readonly auth0Domain: string
  readonly sendAuthDiagnostic: (diagnostic: AuthDiagnosticPayload) => void
  readonly runFork: RunFork
}

/** How the main process's own services open links. */
export interface ShellAdapter {
  /** Also opens the OS's settings, which pages may not do. */
  readonly openExternal: (url: string) => void
  readonly openMeetingUrl: (url: string) => void
}

export interface ExternalLinks {
  readonly routeExternalOpen: (url: string, via: ExternalOpenVia) => void
  readonly openInSystemBrowser: (url: string, kind: "direct" | "confirmed", via: ExternalOpenVia) => void
  readonly getConfirmSink: () => ConfirmSink
  readonly shell: ShellAdapter
}

/** Handles every link that leaves the app: it opens immediately, after a confirmation, or not at all. */
export const makeExternalLinks = (deps: ExternalLinksDeps): ExternalLinks => {
  const { auth0Domain, runFork, systemBrowser, windowManager } = deps
  const logger = makeLogger(runFork)
  const authEntry = authSafeListEntry(auth0Domain)
  const signInStartUrl = buildDesktopAuthStartUrl(deps.appOrigin)

  const confirmSink = makeConfirmSink({
    pushConfirm: (question) => {
      // The link may have been clicked in the call panel or on a card while the window is closed.
      windowManager.reveal()
      windowManager.send(IpcChannel.ExternalLinkConfirm, question)
    },
    onDrop: (host, via, reason) => logger.warn(DROP_MESSAGES[reason], { host, via }),
    mintToken: randomUUID,
  })

  const openInSystemBrowser: ExternalLinks["openInSystemBrowser"] = (url, kind, via) => {
    const host = logSafeUrl(url)
    runFork(
      Effect.match(systemBrowser.open(url), {
        onSuccess: () => logger.info("[desktop] external-URL opened", { host, kind, via }),
        onFailure: ({ message }) => {
          // The OS's error may quote the link, whose path and query must not be logged.
          logger.warn("[desktop] external-URL open failed", { host, via, error: message.replaceAll(url, host) })
          if (host === auth0Domain || url.startsWith(signInStartUrl)) {
            deps.sendAuthDiagnostic({ stage: "browser_open_failed", reason: "open_external_rejected" })
          }
        },
      }),
    )
  }

  const routeExternalOpen: ExternalLinks["routeExternalOpen"] = (url, via) => {
    const decision = decideExternalOpen(url, authEntry)
    if (decision.action === "deny") logger.warn("[desktop] external-URL denied", { host: decision.host, via })
    else if (decision.action === "open") openInSystemBrowser(decision.href, "direct", via)
    else confirmSink.requestConfirm(decision.href, via)
  }

  const openOsSettings = (url: string): void =>
    void runFork(
      Effect.catch(systemBrowser.open(url), ({ message }) =>
        Effect.annotateLogs(Effect.logWarning("[desktop] system-settings deep link open failed"), { error: message }),
      ),
    )

  return {
    routeExternalOpen,
    openInSystemBrowser,
    getConfirmSink: () => confirmSink,
    shell: {
      openExternal: (url) =>
        isTrustedOsSettingsUrl(url) ? openOsSettings(url) : routeExternalOpen(url, "shell-adapter"),
      openMeetingUrl: (url) => routeExternalOpen(url, "meeting-link"),
    },
  }
}
