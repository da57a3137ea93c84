import type { DesktopLoginProvider } from "#contract/session/session-state.ts"
import { Button } from "#design-system/controls/button.tsx"

export const LOGIN_METHOD_NAMES = { google: "Google", microsoft: "Microsoft", email: "Email" } as const

const MARKS = {
  google: (
    <g fill="none" strokeWidth="3.1">
      <path stroke="#ea4335" d="M12.4 3.4A6.4 6.4 0 0 0 2.3 5.1" />
      <path stroke="#fbbc05" d="M2.3 5.1a6.4 6.4 0 0 0 0 5.8" />
      <path stroke="#34a853" d="M2.3 10.9a6.4 6.4 0 0 0 9.8 2" />
      <path stroke="#4285f4" d="M12.1 12.9a6.4 6.4 0 0 0 2.3-4.8H8" />
    </g>
  ),
  microsoft: (
    <>
      <path fill="#f25022" d="M0 0h7.5v7.5H0z" />
      <path fill="#7fba00" d="M8.5 0H16v7.5H8.5z" />
      <path fill="#00a4ef" d="M0 8.5h7.5V16H0z" />
      <path fill="#ffb900" d="M8.5 8.5H16V16H8.5z" />
    </>
  ),
}

export const ProviderMark = ({ provider }: { readonly provider: DesktopLoginProvider }) => (
  <svg viewBox="0 0 16 16" aria-hidden className="size-4 shrink-0">
    {MARKS[provider]}
  </svg>
)

interface Props {
  readonly provider: DesktopLoginProvider
  readonly onClick: () => void
  readonly disabled?: boolean
  readonly label?: string
}

export const ProviderButton = ({ provider, onClick, disabled, label }: Props) => (
  <Button variant="outline" size="lg" className="w-full" disabled={disabled} onClick={onClick}>
    <ProviderMark provider={provider} />
    {label ?? `Sign in with ${LOGIN_METHOD_NAMES[provider]}`}
  </Button>
)
