/*
 * Shows where a Microsoft consent return has got to. `finishMicrosoftReturn` works out one step
 * from the URL, `useOAuthReturn` runs it, and the resulting view picks the screen. A step can end
 * by navigating to this same page with a shorter query; the key in `MicrosoftCallbackPage` then
 * mounts a fresh `MicrosoftReturn`, which takes the next step. A refusal goes to `DenialPage`,
 * which may need the approval status first.
 */
import { RegistryContext } from "@effect/atom-react"
import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { Effect } from "effect"
import { use, useState } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { ConnectionReceivedScreen } from "#web/account/connection-received-screen.tsx"
import { runInSession } from "#web/base/auth/user-session.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import type { CallbackParams } from "#web/base/oauth-callback.ts"
import { CallbackFrame, ConnectingPage, ConnectionFailedPage } from "../../oauth/callback-screens.tsx"
import { returnNavigationWithLabel } from "../../oauth/return-navigation.ts"
import { type CallbackView, useOAuthReturn, WAITING } from "../../oauth/use-oauth-return.ts"
import { WATCH_SETUP_FAILED_TEXT } from "../calendar-failures.ts"
import { type MicrosoftDenial, microsoftDenialOutcome } from "./microsoft-denial-outcome.ts"
import { finishMicrosoftReturn, type MicrosoftView } from "./microsoft-return.ts"
import { OutlookApprovalGuidance } from "./outlook-approval-guidance.tsx"
import { useMicrosoftApproval } from "./use-microsoft-approval.ts"
import { useMicrosoftCalendarConnection } from "./use-microsoft-calendar-connection.ts"

export const OUTLOOK_UNREACHABLE_TEXT = "Couldn't reach Orvo to finish connecting Outlook Calendar."

const Waiting = () => <ConnectingPage label="your Outlook Calendar" />

const DenialPage = ({ denial }: { readonly denial: MicrosoftDenial }) => {
  const router: AnyRouter = useRouter()
  // Only a recorded denial enables the status query; a witnessed one is decided from the URL
  // alone. While the outcome is null, the page keeps its waiting screen.
  const outcome = microsoftDenialOutcome(
    denial,
    useMicrosoftCalendarConnection({ enabled: denial.kind === "recorded" }),
  )
  if (!outcome) return <Waiting />
  if (outcome.kind === "error") return <ConnectionFailedPage message={outcome.message} />
  const { label, navigation } = returnNavigationWithLabel(outcome.returnPath)
  return (
    <CallbackFrame>
      <Icon icon="ph:shield-warning" width={40} className="mb-5 text-warning" />
      <OutlookApprovalGuidance
        guidance={outcome.guidance}
        layout="page"
        dismiss={{ label, onSelect: () => logRejection(router.navigate(navigation)) }}
      />
    </CallbackFrame>
  )
}

/**
 * Stays silent until the signal aborts and then succeeds with the waiting view. Raced against the
 * real step, it turns an abort into an ordinary result instead of a rejection.
 */
const untilAborted = (signal: AbortSignal) =>
  Effect.callback<CallbackView>((resume) => signal.addEventListener("abort", () => resume(Effect.succeed(WAITING))))

const MicrosoftReturn = ({ search, onRetry }: { readonly search: CallbackParams; readonly onRetry: () => void }) => {
  const registry = use(RegistryContext)
  const router: AnyRouter = useRouter()
  const attempts = useMicrosoftApproval()
  const { showToast } = useGlobalToast()
  const onWatchSetupFailed = () => showToast({ variant: "error", title: WATCH_SETUP_FAILED_TEXT })
  const view = useOAuthReturn<MicrosoftView>((signal) => {
    const page = { registry, attempts, query: router.history.location.search, onWatchSetupFailed }
    // The first side to finish wins and the other is interrupted, so an abort also stops a request
    // or an observation that is still running.
    return runInSession(Effect.raceFirst(finishMicrosoftReturn(search, page), untilAborted(signal)))
  })

  switch (view.kind) {
    case "waiting":
      return <Waiting />
    case "received":
      return <ConnectionReceivedScreen message={view.message} />
    case "failed":
      return <ConnectionFailedPage message={view.message} />
    case "unreachable":
      // The one failure with a retry: the backend couldn't be reached, so the same URL may work a
      // moment later.
      return <ConnectionFailedPage message={OUTLOOK_UNREACHABLE_TEXT} onRetry={onRetry} />
    // Just the two kinds of `MicrosoftDenial` are left here. `DenialPage` takes that type, so a
    // new kind of view without its own case fails the type check.
    default:
      return <DenialPage denial={view} />
  }
}

/** Where Microsoft's consent page returns to. It follows the backend's connect attempt until that has settled. */
export const MicrosoftCallbackPage = ({ search }: { readonly search: CallbackParams }) => {
  const [retries, setRetries] = useState(0)
  // With state "s1" and code "c1" the key is "s1 c1  0"; once the code has left the URL it is "s1
  // 0", so the component mounts anew and observes. A retry keeps the search and changes only the
  // final number, which repeats the same step.
  const step = [search.state, search.code, search.error, retries].join(" ")
  return <MicrosoftReturn key={step} search={search} onRetry={() => setRetries(retries + 1)} />
}
