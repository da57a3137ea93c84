/*
 * Supplies the screens that a connection callback can show while it waits or after it fails. They
 * are layered: CallbackFrame centers a column, CallbackScreen puts a mark, heading and text in it,
 * and the waiting and failure pages fill those in. The way out is shared as well, since the button
 * on the failure page navigates through useBackToSettings.
 */
import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { type ComponentProps, type ReactNode, useCallback, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { FinePrint } from "#web/account/status-page.tsx"
import { logRejection } from "#web/base/log-rejection.ts"
import { returnNavigation } from "./return-navigation.ts"
import { CONNECTORS_SETTINGS_PATH } from "./return-path.ts"

/**
 * The props are spread last and land on the inner column, so a className given by the caller would
 * replace the centering classes instead of adding to them.
 */
export const CallbackFrame = (props: ComponentProps<"div">) => (
  <div className="flex h-full min-h-[80dvh] overflow-y-auto px-5 py-10">
    <div className="m-auto flex w-full max-w-xl flex-col items-center text-center" {...props} />
  </div>
)

interface CallbackScreenProps extends ComponentProps<"div"> {
  readonly mark: ReactNode
  readonly heading: string
  readonly text?: string
}

/** One message in the middle of the page, under a mark that says how things stand. */
export const CallbackScreen = ({ mark, heading, text, children, ...props }: CallbackScreenProps) => (
  <CallbackFrame {...props}>
    {mark}
    <h1 className="mt-5 type-greeting text-balance">{heading}</h1>
    {text && <p className="mt-3 type-body text-pretty wrap-anywhere text-muted-foreground">{text}</p>}
    {children}
  </CallbackFrame>
)

export const FailureMark = () => <Icon icon="ph:x-circle" width={40} className="text-destructive" />

/**
 * Announced politely, since waiting needs no action; the failure page uses the alert role to
 * interrupt.
 */
export const WaitingPage = ({ heading, text }: { readonly heading: string; readonly text: string }) => (
  <CallbackScreen aria-live="polite" mark={<Spinner size="lg" />} heading={heading} text={text} />
)

export const ConnectingPage = ({ label }: { readonly label: string }) => (
  <WaitingPage heading={`Connecting ${label}`} text="Please wait while we finish setting up your connection…" />
)

/**
 * A rejected navigation goes to logRejection and so isn't left unhandled. The callback keeps its
 * identity as long as the router does, which makes it fit for an effect's dependencies.
 */
export const useBackToSettings = () => {
  const router: AnyRouter = useRouter()
  return useCallback(
    () => logRejection(router.navigate(returnNavigation(CONNECTORS_SETTINGS_PATH).navigation)),
    [router],
  )
}

export const BackToSettingsButton = () => {
  const goBack = useBackToSettings()
  return (
    <Button variant="outline" className="mt-6" onClick={goBack}>
      Back to Settings
    </Button>
  )
}

interface FailedProps {
  readonly message: string
  readonly showsReference?: boolean
  readonly onRetry?: () => void
}

export const ConnectionFailedPage = ({ message, showsReference = true, onRetry }: FailedProps) => {
  // Created in the state initializer, so the reference a user reads out stays the same across
  // re-renders. It is the first eight characters of a random UUID, and a new mount gets a new one.
  const [reference] = useState(() => crypto.randomUUID().slice(0, 8))
  return (
    <CallbackScreen role="alert" mark={<FailureMark />} heading="Connection failed" text={message}>
      {showsReference && <FinePrint>Ref: {reference}</FinePrint>}
      <div className="flex gap-2">
        {onRetry && (
          <Button className="mt-6" onClick={onRetry}>
            Retry
          </Button>
        )}
        <BackToSettingsButton />
      </div>
    </CallbackScreen>
  )
}
