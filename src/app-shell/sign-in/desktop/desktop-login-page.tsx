import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { DesktopLoginProvider } from "#contract/session/session-state.ts"
import { Button } from "#design-system/controls/button.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { LegalLinks } from "../legal-links.tsx"
import { AuthErrorBanner, authErrorVariant } from "../login/auth-error-banner.tsx"
import { InAppBrowserBanner } from "../login/in-app-browser-banner-on-demand.ts"
import { useInAppBrowserBanner } from "../login/in-app-browser.ts"
import { useDesktopLoginProviders } from "../login/login-options.ts"
import { LOGIN_METHOD_NAMES, ProviderButton, ProviderMark } from "../login/provider-button.tsx"
import { useDesktopLogin } from "./use-desktop-login.ts"

export const DesktopLoginButtons = ({ onLogin }: { readonly onLogin: (provider: DesktopLoginProvider) => void }) => {
  const offersMicrosoft = useDesktopLoginProviders().includes("microsoft")
  return (
    <div className="grid w-4/5 gap-2">
      <ProviderButton provider="google" onClick={() => onLogin("google")} />
      {offersMicrosoft && <ProviderButton provider="microsoft" onClick={() => onLogin("microsoft")} />}
      <p className="type-helper mt-2 text-balance text-muted-foreground">
        We'll use your {offersMicrosoft ? "Google or Microsoft" : "Google"} account to sign you in and sync your
        calendar.
      </p>
    </div>
  )
}

interface SigningInProps {
  readonly provider: DesktopLoginProvider
  readonly showEscalation: boolean
  readonly onCancel: () => void
}

/** Sized for the small window that is shown beside the system browser. */
const SigningIn = ({ provider, showEscalation, onCancel }: SigningInProps) => (
  <main data-testid="signing-in-compact" className="grid min-h-dvh place-content-center justify-items-center gap-2 p-3">
    {/* In one row, these leave the small window room for the explanation and its button. */}
    <div className={showEscalation ? "flex items-center gap-2" : "contents"}>
      <OrvoLogo label={PRODUCT_NAME} className="size-8" />
      <h1 className="type-title flex items-center gap-2">
        Signing in with <ProviderMark provider={provider} /> {LOGIN_METHOD_NAMES[provider]}
      </h1>
    </div>
    <Spinner size="sm" />
    {showEscalation && (
      <output className="grid max-w-[400px] justify-items-center text-center">
        <span className="type-micro text-pretty text-muted-foreground">
          Still waiting for your browser… Finish signing in with {LOGIN_METHOD_NAMES[provider]} in your browser window.
          If nothing opened, or you already finished there, your company's security settings may be blocking the
          redirect back to Orvo.
        </span>
        <Button variant="link" size="sm" onClick={onCancel}>
          Try again
        </Button>
      </output>
    )}
  </main>
)

export const DesktopLoginPage = () => {
  const showsBanner = useInAppBrowserBanner()
  const { cancelSigningIn, dismissError, displayError, showEscalation, signingInWith, startLogin } = useDesktopLogin()
  if (signingInWith)
    return <SigningIn provider={signingInWith} showEscalation={showEscalation} onCancel={cancelSigningIn} />
  return (
    <main aria-label="Sign in" className="flex min-h-dvh flex-col items-center p-6 text-center">
      <div className="my-auto grid w-full max-w-[400px] gap-6 py-8">
        {showsBanner && <InAppBrowserBanner url={window.location.origin + window.location.pathname} />}
        <AuthErrorBanner error={displayError} variant={authErrorVariant(displayError)} onDismiss={dismissError} />
        <div className="entrance grid justify-items-center [--entrance-time:0.4s]">
          <OrvoLogo label={PRODUCT_NAME} className="size-12" />
          <h1 className="type-greeting mt-6">Hi, I'm Orvo.</h1>
          <p className="type-body mt-2 mb-8 text-muted-foreground">Your AI sales colleague, on every call.</p>
          <DesktopLoginButtons onLogin={startLogin} />
        </div>
      </div>
      <footer className="type-micro text-muted-foreground">
        By continuing, you agree to Kelvra's <LegalLinks />.
      </footer>
    </main>
  )
}
