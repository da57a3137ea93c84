import { type ComponentType, lazy, Suspense } from "react"
import { isDesktopApp } from "#web/base/client-identity.ts"

/** Hosts that arrive after the screen and hold nothing up. Where they aren't needed their code is never loaded. */
const hostsOnDemand = <Props extends object>(load: () => Promise<ComponentType<Props>>, isNeeded = isDesktopApp) => {
  const Hosts = lazy(async () => ({ default: await load() }))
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
