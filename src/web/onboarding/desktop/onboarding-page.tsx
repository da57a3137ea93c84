import type { ReactNode } from "react"
import { FocusHeadingOnMount } from "#web/account/status-page.tsx"

interface Props {
  readonly label: string
  readonly children: ReactNode
}

/** Aligned to the top, so that the logo and the title don't move while rows and hints appear and disappear. */
export const OnboardingPage = ({ children, label }: Props) => (
  <main aria-label={label} className="flex min-h-dvh justify-center px-6 pt-[clamp(2rem,(100dvh-540px)/2,14dvh)] pb-8">
    <div className="w-full max-w-[600px]">
      <FocusHeadingOnMount>{children}</FocusHeadingOnMount>
    </div>
  </main>
)
