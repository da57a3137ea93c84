import { Button } from "#design-system/controls/button.tsx"
import { NoAccessNotice } from "../entry-views/entry-states.tsx"
import { PublicShareChrome, type ShareVisitor, SignInButton } from "./public-share-chrome.tsx"

const TURNED_OFF = "This link may have been turned off, or the page removed."
const NOTE = "max-w-sm type-helper text-balance text-muted-foreground"

interface ShareNoAccessViewProps {
  readonly visitor?: ShareVisitor | undefined
  readonly invitation?: { readonly onSignUp: () => void } | undefined
}

export const ShareNoAccessView = ({ visitor, invitation }: ShareNoAccessViewProps) => {
  if (!visitor || !invitation) {
    return (
      <main className="grid min-h-dvh">
        <NoAccessNotice>{visitor?.signedIn === false && <SignInButton onSignIn={visitor.onSignIn} />}</NoAccessNotice>
      </main>
    )
  }
  return (
    <PublicShareChrome visitor={visitor}>
      <main className="grid flex-1">
        <NoAccessNotice>
          {visitor.signedIn ? (
            <p className={NOTE}>{TURNED_OFF} Ask whoever shared it to check the link.</p>
          ) : (
            <>
              <p className={NOTE}>
                {TURNED_OFF} If someone shared it with you, sign in with the account they shared it to.
              </p>
              <p className="mt-5 max-w-sm border-t border-border-subtle pt-8 type-helper text-balance">
                New to Orvo? It preps you before the call and writes the summary after.
              </p>
              <Button className="mt-1" onClick={() => invitation.onSignUp()}>
                Try Orvo
              </Button>
            </>
          )}
        </NoAccessNotice>
      </main>
    </PublicShareChrome>
  )
}
