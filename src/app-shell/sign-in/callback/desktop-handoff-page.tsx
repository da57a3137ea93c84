import { useEffect, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { ConnectionReceivedScreen } from "#web/account/connection-received-screen.tsx"
import { ActionRow, FinePrint, StatusPage } from "#web/account/status-page.tsx"
import { denialCopy, needsApproval } from "../denial-copy.ts"
import { forwardDesktopCallback, type HandoffState, openDesktopApp, watchHandoff } from "./desktop-handoff.ts"

export const HANDOFF_CONFIRMED_MESSAGE = "Return to the Orvo app to finish signing in."

/** Only the app knows whether it asked for the calendar, without which the next sign-in may succeed. */
const refusalText = (error: string, description: string | null): string => {
  const { copy, denialKind } = denialCopy(error, description)
  return needsApproval(denialKind) ? "Return to Orvo to see how you can sign in." : copy
}

const Failure = ({ text }: { readonly text: string }) => (
  <div role="alert" className="flex max-w-[36rem] flex-col items-center px-6 text-center">
    <Icon icon="ph:x-circle" width={40} className="text-destructive" />
    <h1 className="type-greeting mt-6">Sign in didn't complete</h1>
    <p className="type-body mt-3 text-pretty wrap-anywhere text-muted-foreground">{text}</p>
  </div>
)

const Handoff = ({ state, onRetry }: { readonly state: HandoffState; readonly onRetry: () => void }) => {
  switch (state.kind) {
    case "opening":
      return (
        <div aria-live="polite" className="type-body grid justify-items-center gap-4 text-muted-foreground">
          <Spinner size="lg" />
          Opening Orvo…
        </div>
      )
    case "confirmed":
      return <ConnectionReceivedScreen message={HANDOFF_CONFIRMED_MESSAGE} />
    case "unconfirmed":
      return (
        <StatusPage
          heading="Orvo didn't open"
          body="We tried to hand off to the Orvo app but it didn't open automatically."
          quietBody
        >
          <ActionRow className="mt-0">
            <Button onClick={onRetry}>Open Orvo</Button>
          </ActionRow>
          <FinePrint>
            Still nothing? Company security software may be blocking it — try signing in again from the Orvo app or
            contact IT.
          </FinePrint>
        </StatusPage>
      )
    case "invalid":
      return <Failure text="Return to Orvo and try signing in again." />
    case "error":
      return <Failure text={refusalText(state.error, state.description)} />
  }
}

/** The page on which the system browser completes a sign-in that began in the desktop app. */
export const DesktopHandoffPage = () => {
  const [state, setState] = useState<HandoffState>({ kind: "opening" })
  const forwarded = useRef<{ readonly link: string; readonly at: number }>(null)

  useEffect(() => {
    const { link, at } = (forwarded.current ??= { link: forwardDesktopCallback(setState), at: Date.now() })
    return link === "" ? undefined : watchHandoff(at, setState)
  }, [])

  const retry = () => {
    if (forwarded.current) openDesktopApp(forwarded.current.link, { retry: true })
  }
  return (
    <main className="grid min-h-dvh place-items-center">
      <Handoff state={state} onRetry={retry} />
    </main>
  )
}
