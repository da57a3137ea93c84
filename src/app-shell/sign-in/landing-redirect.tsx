import { useAtomValue } from "@effect/atom-react"
import { useNavigate, useRouter } from "@tanstack/react-router"
import { useEffect } from "react"
import { currentUserAtom, userOf } from "#web/account/current-user.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { homePathOf } from "./home-path.ts"
import { AuthenticatingScreen } from "./require-auth.tsx"
import { defaultSignedOutPath, markSignedInBefore } from "./sign-in-memory.ts"
import { useEnterApp } from "./use-enter-app.ts"
import { useUserLoadGrace } from "./use-user-load-grace.ts"

export const LandingRedirect = () => {
  const result = useAtomValue(currentUserAtom)
  const isWaiting = useUserLoadGrace(result)
  const user = userOf(result)
  const homePath = user && homePathOf(user)
  const enterApp = useEnterApp()
  const navigate = useNavigate()
  const { history } = useRouter()

  useEffect(() => {
    // The link that started the desktop app has already navigated, and this screen only stays until the next one has
    // loaded.
    if (history.location.pathname !== "/") return
    if (homePath) {
      markSignedInBefore()
      enterApp(homePath)
    } else if (!isWaiting) {
      // The query is kept: it may name the campaign that brought the visitor.
      logRejection(navigate({ to: isDesktopApp() ? "/login" : defaultSignedOutPath(), search: true, replace: true }))
    }
  }, [homePath, isWaiting, enterApp, history, navigate])

  return <AuthenticatingScreen />
}
