import type { ReactNode } from "react"
import { buttonVariants, type ButtonVariant } from "#design-system/controls/button.tsx"

interface Props {
  readonly variant?: ButtonVariant
  readonly children: ReactNode
}

/** A full page load, so that nothing read under the previous organization is kept. */
export const OpenAppLink = ({ variant, children }: Props) => (
  <a href="/" className={buttonVariants({ variant })}>
    {children}
  </a>
)
