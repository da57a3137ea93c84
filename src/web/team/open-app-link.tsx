import type { ReactNode } from "react"
import { buttonVariants, type ButtonVariant } from "#design-system/controls/button.tsx"

interface Props {
  readonly variant?: ButtonVariant
  readonly children: ReactNode
}

/**
 * A full page load, so that nothing read under the previous organization is kept. Without a referrer, which would hand
 * the invitation's token to the next page's analytics.
 */
export const OpenAppLink = ({ variant, children }: Props) => (
  <a href="/" rel="noreferrer" className={buttonVariants({ variant })}>
    {children}
  </a>
)
