import type { ReactNode } from "react"
import { buttonVariants, type ButtonVariant } from "#design-system/controls/button.tsx"
import { dropPendingInviteToken } from "#web/account/pending-invite-token.ts"

interface Props {
  readonly variant?: ButtonVariant
  readonly children: ReactNode
}

/** A full page load, so that nothing read under the previous organization is kept. The invitation waits no longer. */
export const OpenAppLink = ({ variant, children }: Props) => (
  <a href="/" className={buttonVariants({ variant })} onClick={dropPendingInviteToken}>
    {children}
  </a>
)
