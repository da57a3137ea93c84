import type { ReactNode } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Wordmark } from "#design-system/icons/wordmark.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { SITE_HOME_URL, SITE_PRIVACY_URL, SITE_TERMS_URL } from "./site-urls.ts"

export const EXTERNAL_LINK_REL = "noreferrer"

const NEW_TAB = { target: "_blank", rel: EXTERNAL_LINK_REL }

const FOOTER_LINKS = [
  ["Orvo", SITE_HOME_URL],
  ["Terms of service", SITE_TERMS_URL],
  ["Privacy", SITE_PRIVACY_URL],
] as const

export type ShareVisitor = { readonly signedIn: true } | { readonly signedIn: false; readonly onSignIn: () => void }

export const shareVisitor = (signedIn: boolean, onSignIn: () => void): ShareVisitor =>
  signedIn ? { signedIn } : { signedIn, onSignIn }

export const SignInButton = ({ onSignIn }: { readonly onSignIn: () => void }) => (
  <Button variant="outline" onClick={() => onSignIn()}>
    Sign in
  </Button>
)

interface PublicShareChromeProps {
  readonly visitor: ShareVisitor
  readonly children: ReactNode
}

export const PublicShareChrome = ({ visitor, children }: PublicShareChromeProps) => (
  <div className="flex min-h-dvh flex-col">
    <header className="flex h-14 shrink-0 items-center justify-between border-b border-border-subtle px-6">
      <a href={SITE_HOME_URL} {...NEW_TAB} className={cn("flex rounded", FOCUS_RING)}>
        <Wordmark label="Orvo" className="text-[22px]/none [&>svg]:size-5" />
      </a>
      {visitor.signedIn ? (
        <Button asChild variant="outline">
          <a href="/home" {...NEW_TAB}>
            Open Orvo
          </a>
        </Button>
      ) : (
        <SignInButton onSignIn={visitor.onSignIn} />
      )}
    </header>
    {children}
    <footer className="flex flex-wrap justify-center gap-x-6 gap-y-2 border-t border-border-subtle px-6 py-5">
      {FOOTER_LINKS.map(([label, href]) => (
        <a
          key={label}
          href={href}
          {...NEW_TAB}
          className={cn(
            "rounded type-helper text-muted-foreground transition-colors hover:text-foreground",
            FOCUS_RING,
          )}
        >
          {label}
        </a>
      ))}
    </footer>
  </div>
)
