import { useEffect, useEffectEvent } from "react"
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { ArtifactLoadError } from "../entry-views/entry-states.tsx"
import { shareVisitor } from "./public-share-chrome.tsx"
import { PublicSharePageView } from "./public-share-page-view.tsx"
import { ShareNoAccessView } from "./share-no-access-view.tsx"
import { useNoIndexMeta } from "./use-no-index-meta.ts"
import { useShareLinkOutcome } from "./use-share-link-outcome.ts"

interface PublicSharePageProps {
  readonly token: string
  /** The visitor may open the entry itself. */
  readonly onFullView: (entryRef: EntryRef) => void
  readonly onSignIn: () => void
  readonly onSignUp: () => void
}

export const PublicSharePage = ({ token, onFullView, onSignIn, onSignUp }: PublicSharePageProps) => {
  useNoIndexMeta()
  const { failed, outcome, retry } = useShareLinkOutcome(token)

  const entryRef = outcome?.kind === "full_view" ? outcome.entry : null
  const showInFull = useEffectEvent(onFullView)
  useEffect(() => {
    if (entryRef) showInFull(entryRef)
  }, [entryRef])

  if (outcome?.kind === "public_page") {
    const { page, signedIn } = outcome
    return <PublicSharePageView token={token} page={page} signedIn={signedIn} onSignIn={onSignIn} onSignUp={onSignUp} />
  }
  if (outcome?.kind === "no_access") {
    const { invitation, signedIn } = outcome
    return (
      <ShareNoAccessView
        visitor={shareVisitor(signedIn, onSignIn)}
        invitation={invitation ? { onSignUp } : undefined}
      />
    )
  }
  return (
    <main className="h-dvh">
      <h1 className="sr-only">Artifact</h1>
      {failed ? <ArtifactLoadError onRetry={retry} /> : <CenteredSpinner />}
    </main>
  )
}
