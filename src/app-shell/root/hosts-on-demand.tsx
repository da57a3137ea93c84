import type { ComponentType } from "react"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"

/** Hosts that arrive after the screen and hold nothing up. */
const hostsOnDemand = <Props extends object>(load: () => Promise<ComponentType<Props>>, isNeeded = isDesktopApp) =>
  optionalOnDemand(load, isNeeded)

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
