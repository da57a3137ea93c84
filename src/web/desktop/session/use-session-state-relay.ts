import { RegistryContext } from "@effect/atom-react"
import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { Schema } from "effect"
import type { AtomRegistry } from "effect/reactivity"
import { use, useEffect } from "react"
import { SessionStateChangedPayload, SessionStateSnapshotPayload } from "#contract/session/session-state.ts"
import { currentUserAtom } from "#web/account/current-user.ts"
import { orvoDesktop } from "#web/base/desktop.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { pageAtom } from "#web/base/page-atom.ts"
import { acceptedReturnPath, isSameOriginPath } from "#web/base/same-origin-path.ts"
import { parseAppPath } from "../links/app-path.ts"
import { microsoftCalendarImportOwedAtom } from "./calendar-import-owed.ts"

const decodePush = Schema.decodeUnknownOption(SessionStateChangedPayload)
const decodeSnapshot = Schema.decodeUnknownOption(SessionStateSnapshotPayload)

const makeSessionRelay = (registry: AtomRegistry.AtomRegistry, router: AnyRouter) => {
  const refreshUser = () => registry.refresh(currentUserAtom)
  const setImportOwed = (isOwed: boolean) => registry.set(microsoftCalendarImportOwedAtom, isOwed)
  const goTo = (path: string) => logRejection(router.navigate(parseAppPath(path)))
  const enter = (returnTo: string | undefined) => {
    refreshUser()
    goTo(acceptedReturnPath(returnTo) ?? "/")
  }
  /** The call panel stays on its thread, and leaves the calendar import to the main window, whose storage it shares. */
  const isPanel = () => router.state.location.pathname.startsWith("/panel/")

  return {
    isPanel,

    onPush: (value: unknown): void => {
      const decoded = decodePush(value)
      if (decoded._tag === "None") return console.warn("Ignoring malformed SessionStateChanged payload")
      const push = decoded.value
      if ("kind" in push || isPanel()) return refreshUser()
      const isSignedIn = push.status === "authenticated"
      setImportOwed(isSignedIn && push.calendarRequested === "microsoft")
      if (isSignedIn) enter(push.returnTo)
      else refreshUser()
    },

    onSnapshot: (value: unknown): void => {
      const decoded = decodeSnapshot(value)
      if (decoded._tag === "None") return console.warn("Ignoring malformed AuthSessionStateGet response")
      const { status, calendarRequested, returnTo, authErrorPath } = decoded.value
      if (status === "authenticated") {
        if (calendarRequested === "microsoft") setImportOwed(true)
        if (returnTo !== undefined) enter(returnTo)
      } else {
        setImportOwed(false)
        if (authErrorPath !== undefined && isSameOriginPath(authErrorPath)) goTo(authErrorPath)
      }
    },
  }
}

const hasAskedAtom = pageAtom(() => false)

/** Sign-in happens in the system browser; the main process reports its outcome to the page. */
export const useSessionStateRelay = (): void => {
  const registry = use(RegistryContext)
  const router = useRouter()

  useEffect(() => {
    const auth = orvoDesktop()?.auth
    if (!auth) return
    const relay = makeSessionRelay(registry, router)
    const unsubscribe = auth.onSessionStateChanged(relay.onPush)
    // The snapshot hands its paths out only once, so it is asked for once and its answer is never dropped.
    if (!registry.get(hasAskedAtom) && !relay.isPanel()) {
      registry.set(hasAskedAtom, true)
      // Without it the page still knows who is signed in, from its own read of the user.
      auth.getSessionState().then(relay.onSnapshot, () => {})
    }
    return unsubscribe
  }, [registry, router])
}
