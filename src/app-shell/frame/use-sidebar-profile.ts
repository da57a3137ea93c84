import { useMemo } from "react"
import { profileNameAtom } from "#web/account/auth-actions.ts"
import { emailLocalPart } from "#web/account/email-local-part.ts"
import { useUserProfile } from "#web/account/user-profile.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { SidebarProfile } from "../sidebar/account-menu.tsx"

/** The chosen display name, else the name from the sign-in, else the local part of the e-mail address. */
export const useSidebarProfile = (email: string | undefined): SidebarProfile | null => {
  const { profile } = useUserProfile()
  const signInName = useQuery(profileNameAtom).data
  const name = profile?.displayName || signInName
  return useMemo(() => (email === undefined ? null : { name: name || emailLocalPart(email), email }), [name, email])
}
