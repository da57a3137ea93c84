import { RegistryContext, useAtomSet } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { type ReactNode, type SubmitEvent, use, useEffect, useRef, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Checkbox } from "#design-system/controls/checkbox.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { logoutAtom } from "#web/account/auth-actions.ts"
import { useCurrentUser } from "#web/account/current-user.ts"
import { termsStatusAtom } from "#web/account/terms-status.ts"
import { signerNameOf, useAcceptTerms } from "#web/account/terms.ts"
import { useUserProfile } from "#web/account/user-profile.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { useRereadOnFocus } from "#web/api/hooks/use-reread-on-focus.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { useQuery } from "../root/query.ts"
import { LegalLinks } from "../sign-in/legal-links.tsx"

/** Fades the page's elements in one after another. */
const Enter = ({ after, children }: { readonly after: number; readonly children: ReactNode }) => (
  <div className="entrance [--entrance-offset:10px] [--entrance-time:0.55s]" style={{ animationDelay: `${after}s` }}>
    {children}
  </div>
)

const Problem = ({ children }: { readonly children: ReactNode }) => (
  <p role="alert" className="type-helper flex flex-wrap items-center gap-x-2 text-destructive">
    {children}
  </p>
)

const TermsForm = () => {
  const returnTo = acceptedReturnPath(useQuery()["returnTo"]) ?? "/"
  const navigate = useNavigate()
  const email = useCurrentUser()?.email ?? ""
  const { profile, error: profileError, refresh: reloadProfile } = useUserProfile()
  const { acceptTerms, isSubmitting, error: submitError } = useAcceptTerms()
  const [agrees, setAgrees] = useState(false)

  const registry = use(RegistryContext)
  const goOn = () => logRejection(navigate({ href: returnTo, replace: true }))
  // The user may have accepted the terms in another tab.
  useRereadOnFocus(async () => {
    if ((await reloadQuery(registry, termsStatusAtom)).data?.accepted) goOn()
  })

  const signerName = profile && signerNameOf(profile.displayName, email)
  const canContinue = agrees && signerName !== null && !isSubmitting
  const submit = async (event: SubmitEvent) => {
    event.preventDefault()
    if (canContinue && (await acceptTerms(signerName))) goOn()
  }

  return (
    <form className="mt-8 grid gap-5" onSubmit={submit}>
      <Enter after={1.07}>
        <TextField label="Email" type="email" value={email} placeholder="you@company.example" readOnly />
      </Enter>
      <Enter after={1.19}>
        <Checkbox
          checked={agrees}
          onCheckedChange={setAgrees}
          label={
            <span className="type-helper">
              I have read, understood, and agree to Kelvra, Inc.'s <LegalLinks />.
            </span>
          }
        />
      </Enter>
      {profileError !== null && profile === null && (
        <Problem>
          We couldn't load your account details.
          <Button type="button" variant="link" size="sm" className="px-0" onClick={reloadProfile}>
            Try again
          </Button>
        </Problem>
      )}
      {submitError && <Problem>Failed to accept terms. Please try again.</Problem>}
      <Enter after={1.31}>
        <Button type="submit" size="lg" className="w-full" disabled={!canContinue}>
          Continue
          <Icon icon="ph:arrow-right" />
        </Button>
      </Enter>
    </form>
  )
}

export const TermsInterstitial = () => {
  const logout = useAtomSet(logoutAtom)
  const wasReported = useRef(false)
  useEffect(() => {
    if (!wasReported.current) getAnalytics().trackEvent("terms.interstitial.viewed")
    wasReported.current = true
  }, [])

  // Without accepting the terms, the only way back is to sign out.
  const goBack = () => {
    getAnalytics().trackEvent("terms.interstitial.back")
    logout()
  }

  return (
    <main className="grid min-h-dvh place-items-center p-6 [--entrance-curve:cubic-bezier(0.16,1,0.3,1)]">
      <div className="w-full max-w-[440px]">
        <OrvoLogo
          label={PRODUCT_NAME}
          className="entrance mx-auto size-10 [--entrance-offset:-6px] [--entrance-scale:0.85] [--entrance-time:0.85s]"
        />
        <Enter after={0.7}>
          <h1 className="type-greeting mt-6 text-center">Before you get started</h1>
        </Enter>
        <Enter after={0.8}>
          <p className="type-body mt-3 text-center text-balance text-muted-foreground">
            Please review and accept our Terms of Service and Privacy Policy.
          </p>
        </Enter>
        <TermsForm />
        <Enter after={1.43}>
          <Button variant="ghost" className="mx-auto mt-3 flex" onClick={goBack}>
            <Icon icon="ph:arrow-left" />
            Back
          </Button>
        </Enter>
      </div>
    </main>
  )
}
