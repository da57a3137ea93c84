import { isDesktopApp } from "#web/base/client-identity.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"

// Background hosts. Their code loads after the screen, which doesn't wait for it.

export const DesktopPageHosts = optionalOnDemand(
  async () => (await import("../desktop/page-hosts.tsx")).PageHosts,
  isDesktopApp,
)

export const DesktopSignedInHosts = optionalOnDemand(
  async () => (await import("../desktop/signed-in-hosts.tsx")).SignedInHosts,
  isDesktopApp,
)

export const DesktopShellRelays = optionalOnDemand(
  async () => (await import("../desktop/shell-relays.tsx")).ShellRelays,
  isDesktopApp,
)

export const CalendarImportRelays = optionalOnDemand(
  async () => (await import("../desktop/calendar-imports.tsx")).CalendarImports,
)

export const OAuthCompletionMount = optionalOnDemand(
  async () => (await import("#web/connectors/oauth/oauth-completion-router.tsx")).OAuthCompletionMount,
)

export const LibraryHost = optionalOnDemand(async () => (await import("../library/shell-library.tsx")).LibraryHost)

export const PageScroll = optionalOnDemand(async () => (await import("../frame/page-scroll.ts")).PageScroll)

export const PageHeading = optionalOnDemand(async () => (await import("./page-heading.ts")).PageHeading)
