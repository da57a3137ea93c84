import { useAtomSet } from "@effect/atom-react"
import { Link } from "@tanstack/react-router"
import { useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { DesktopLoginProvider } from "#contract/session/session-state.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { loginWithGoogleAtom } from "#web/account/auth-actions.ts"
import type { AuthMode } from "#web/base/auth/auth-adapter.ts"
import { type LoginMethod, readLastLoginMethod, rememberLoginMethod } from "#web/base/auth/login-method.ts"
import { INLINE_LINK, LegalLinks } from "../legal-links.tsx"
import { rememberAuthMode, setPendingReturnTo } from "../sign-in-memory.ts"
import { AuthErrorBanner, authErrorVariant } from "./auth-error-banner.tsx"
import { InAppBrowserBanner } from "./in-app-browser-banner-on-demand.ts"
import { LoginMarketingPanel } from "./login-marketing-panel.tsx"
import { useWebLoginOptions } from "./login-options.ts"
import { LOGIN_METHOD_NAMES, ProviderButton } from "./provider-button.tsx"
import { useEmailLogin } from "./use-email-login.ts"
import { useLoginPageState } from "./use-login-page-state.ts"
import { useMicrosoftLogin } from "./use-microsoft-login.ts"

const WORDING = {
  login: { path: "/login", action: "Sign in", phrase: "sign you in" },
  signup: { path: "/signup", action: "Sign up", phrase: "sign you up" },
} as const

export const LastLoginMethodHint = ({
  availableMethods,
}: {
  readonly availableMethods: ReadonlyArray<LoginMethod>
}) => {
  const [method] = useState(readLastLoginMethod)
  if (method === null || !availableMethods.includes(method)) return null
  return (
    <p className="type-helper text-muted-foreground">
      Last time you signed in with{" "}
      <strong className="type-helper-emphasis text-foreground">{LOGIN_METHOD_NAMES[method]}</strong>
    </p>
  )
}

const SignInChoices = ({ mode }: { readonly mode: AuthMode }) => {
  const { action, path, phrase } = WORDING[mode]
  const { dismissError, displayError, resumesSignup, returnTo, showWebViewBanner } = useLoginPageState(path)
  const { microsoftConnection: connection } = useWebLoginOptions()
  const providers: ReadonlyArray<DesktopLoginProvider> = connection ? ["google", "microsoft"] : ["google"]
  const providerNames = providers.map((provider) => LOGIN_METHOD_NAMES[provider])

  const loginWithGoogle = useAtomSet(loginWithGoogleAtom)
  const { triggerMicrosoftLogin } = useMicrosoftLogin({ returnTo, connection })
  const { triggerEmailLogin, pending } = useEmailLogin({ returnTo, mode })
  const logins = { google: () => loginWithGoogle(returnTo), microsoft: triggerMicrosoftLogin, email: triggerEmailLogin }
  const signIn = (method: LoginMethod) => {
    rememberLoginMethod(method)
    rememberAuthMode(resumesSignup ? "signup" : mode)
    setPendingReturnTo(returnTo)
    void logins[method]()
  }

  return (
    <div className="my-auto py-8">
      <div className="mb-6 grid gap-3 empty:hidden">
        {showWebViewBanner && (
          <InAppBrowserBanner url={window.location.origin + path} affectedProviders={providerNames} offersEmail />
        )}
        <LastLoginMethodHint availableMethods={[...providers, "email"]} />
        <AuthErrorBanner error={displayError} variant={authErrorVariant(displayError)} onDismiss={dismissError} />
      </div>
      <div className="entrance">
        <OrvoLogo className="-ml-1 size-12" />
        <h1 className="type-greeting mt-6">Hey, I'm {PRODUCT_NAME}</h1>
        <p className="type-body mt-2 text-muted-foreground">Let's get you ready for that call.</p>
        <div className="mt-8 grid gap-2">
          {providers.map((provider) => (
            <ProviderButton
              key={provider}
              provider={provider}
              label={`${action} with ${LOGIN_METHOD_NAMES[provider]}`}
              disabled={pending}
              onClick={() => signIn(provider)}
            />
          ))}
        </div>
        <p className="type-helper mt-4 text-pretty text-muted-foreground">
          We'll use your {providerNames.join(" or ")} account to {phrase}.
        </p>
        <Button variant="link" className="mt-4 px-0" disabled={pending} onClick={() => signIn("email")}>
          <Icon icon="ph:envelope-simple" />
          {`${action} with email`}
        </Button>
        {mode === "signup" && (
          <p className="type-helper mt-4 text-muted-foreground">
            Already have {PRODUCT_NAME}?{" "}
            <Link to="/login" search={{ returnTo }} className={INLINE_LINK}>
              Sign in
            </Link>
          </p>
        )}
      </div>
    </div>
  )
}

export const LoginPage = ({ mode = "login" }: { readonly mode?: AuthMode }) => (
  <main className="grid min-h-dvh place-items-center bg-panel p-4">
    <div className="grid w-full max-w-[480px] overflow-hidden rounded-large border lg:h-[min(88dvh,800px)] lg:max-w-[1040px] lg:grid-cols-[480px_1fr]">
      <section aria-label={WORDING[mode].action} className="flex flex-col overflow-y-auto bg-background p-6 sm:px-12">
        <SignInChoices mode={mode} />
        <p className="type-micro text-muted-foreground">
          By continuing, you agree to Kelvra's <LegalLinks />
        </p>
      </section>
      <aside aria-label="Marketing" className="hidden overflow-y-auto border-l border-border-subtle lg:block">
        <LoginMarketingPanel />
      </aside>
    </div>
  </main>
)
