import { useAtomSet, useAtomValue } from "@effect/atom-react"
import { useEffect } from "react"
import { logoutAtom } from "#web/account/auth-actions.ts"
import { currentUserAtom, isAccessEndedRefusal, isOutOfReach, userOf } from "#web/account/current-user.ts"
import { readPendingInviteToken } from "#web/account/pending-invite-token.ts"
import type { AuthMode } from "#web/base/auth/auth-adapter.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { useQuery } from "../root/query.ts"
import { AccessEndedScreen } from "./access-ended-screen.tsx"
import { homePathOf } from "./home-path.ts"
import { LoginPage } from "./login/login-page.tsx"
import { OutOfReachScreen } from "./out-of-reach-screen.tsx"
import { AuthenticatingScreen } from "./require-auth.tsx"
import { useEnterApp } from "./use-enter-app.ts"
import { useUserLoadGrace } from "./use-user-load-grace.ts"

interface Props {
  readonly mode: AuthMode
}

/** A browser doesn't need it. */
const DesktopLoginPage = componentOnDemand(
  async () => (await import("./desktop/desktop-login-page.tsx")).DesktopLoginPage,
  <AuthenticatingScreen />,
)

export const SignInPage = ({ mode }: Props) => (isDesktopApp() ? <DesktopLoginPage /> : <LoginPage mode={mode} />)

const Redirect = ({ to }: { readonly to: string }) => {
  const enterApp = useEnterApp()
  useEffect(() => enterApp(to), [enterApp, to])
  return null
}

export const LoginRouter = ({ mode }: Props) => {
  const result = useAtomValue(currentUserAtom)
  const isWaiting = useUserLoadGrace(result)
  const logout = useAtomSet(logoutAtom)
  const { returnTo } = useQuery()

  const user = userOf(result)
  if (user) return <Redirect to={acceptedReturnPath(returnTo) ?? homePathOf(user)} />
  if (isAccessEndedRefusal(result)) {
    // A user who was removed from a team can come back through an invitation.
    const isInvited = !isDesktopApp() && returnTo === "/invite" && readPendingInviteToken() !== null
    return isInvited ? <Redirect to="/invite" /> : <AccessEndedScreen onSignOut={() => logout()} />
  }
  if (isOutOfReach(result)) return <OutOfReachScreen />
  return isWaiting ? <AuthenticatingScreen /> : <SignInPage mode={mode} />
}
