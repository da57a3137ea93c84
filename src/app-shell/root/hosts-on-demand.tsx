import type { ComponentType } from "react"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { codeOnDemand } from "#web/base/code-on-demand.tsx"

/** The screen is usable without them, so code that can't be fetched must not replace it by the error page. */
const logFailure = (error: unknown) => console.error("Loading the background hosts failed", error)

/** Hosts that arrive after the screen and hold nothing up. Where they aren't needed their code is never loaded. */
const hostsOnDemand = <Props extends object>(load: () => Promise<ComponentType<Props>>, isNeeded = isDesktopApp) => {
  const { useCode } = codeOnDemand(async () => ({ Hosts: await load() }))
  return function HostsOnDemand(props: Props) {
    const code = useCode(isNeeded(), logFailure)
    return code && isNeeded() ? <code.Hosts {...props} /> : null
  }
}

export const DesktopPageHosts = hostsOnDemand(async () => (await import("../desktop/page-hosts.tsx")).PageHosts)

export const DesktopSignedInHosts = hostsOnDemand(
  async () => (await import("../desktop/signed-in-hosts.tsx")).SignedInHosts,
)

export const DesktopShellRelays = hostsOnDemand(async () => (await import("../desktop/shell-relays.tsx")).ShellRelays)

export const CalendarImportRelays = hostsOnDemand(
  async () => (await import("../desktop/calendar-imports.tsx")).CalendarImports,
  () => true,
)

export const OAuthCompletionMount = hostsOnDemand(
  async () => (await import("#web/connectors/oauth/oauth-completion-router.tsx")).OAuthCompletionMount,
  () => true,
)

export const LibraryHost = hostsOnDemand(
  async () => (await import("../library/shell-library.tsx")).LibraryHost,
  () => true,
)
