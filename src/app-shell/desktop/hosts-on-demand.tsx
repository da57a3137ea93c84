import { type ComponentType, lazy, Suspense } from "react"
import { isDesktopApp } from "#web/base/client-identity.ts"

/** The screen is usable without them, so code that can't be fetched must not replace it by the error page. */
const withoutHosts = (error: unknown) => {
  console.error("Loading the background hosts failed", error)
  return () => null
}

/** Hosts that arrive after the screen and hold nothing up. Where they aren't needed their code is never loaded. */
const hostsOnDemand = <Props extends object>(load: () => Promise<ComponentType<Props>>, isNeeded = isDesktopApp) => {
  const Hosts = lazy(async () => ({ default: await load().catch(withoutHosts) }))
  return function HostsOnDemand(props: Props) {
    if (!isNeeded()) return null
    return (
      <Suspense>
        <Hosts {...props} />
      </Suspense>
    )
  }
}

export const DesktopPageHosts = hostsOnDemand(async () => (await import("./page-hosts.tsx")).PageHosts)

export const DesktopSignedInHosts = hostsOnDemand(async () => (await import("./signed-in-hosts.tsx")).SignedInHosts)

export const DesktopShellRelays = hostsOnDemand(async () => (await import("./shell-relays.tsx")).ShellRelays)

export const CalendarImportRelays = hostsOnDemand(
  async () => (await import("./calendar-imports.tsx")).CalendarImports,
  () => true,
)
