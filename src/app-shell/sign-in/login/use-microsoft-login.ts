import { useAtomSet } from "@effect/atom-react"
import { Exit } from "effect"
import { authErrorAtom, loginWithMicrosoftAtom } from "#web/account/auth-actions.ts"
import { MICROSOFT_SIGNIN_UNAVAILABLE_MESSAGE } from "#web/api/account/desktop-sign-in.ts"
import type { MicrosoftLogin } from "#web/base/auth/auth-adapter.ts"

export const useMicrosoftLogin = (login: MicrosoftLogin) => {
  const loginWithMicrosoft = useAtomSet(loginWithMicrosoftAtom, { mode: "promiseExit" })
  const setAuthError = useAtomSet(authErrorAtom)
  return {
    triggerMicrosoftLogin: async (): Promise<void> => {
      if (Exit.hasFails(await loginWithMicrosoft(login))) setAuthError(MICROSOFT_SIGNIN_UNAVAILABLE_MESSAGE)
    },
  }
}
