/*
 * Offers a button that turns into a one-field form and sends the entered tool name as an analytics
 * event. After a submission the form shows a confirmation, then closes itself through the card's
 * closeForm. Closing unmounts the form, which is what resets its text and submitted state. The
 * card keeps the focus when the form goes, and handles Escape while the form is open.
 */
import { type SubmitEvent, useEffect, useEffectEvent, useRef, useState } from "react"
import { Button, buttonVariants } from "#design-system/controls/button.tsx"
import { bindEscapeInside } from "#design-system/dialogs/bind-escape-inside.ts"
import { Input } from "#design-system/fields/input.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"

/**
 * Limits both what can be typed and what is tracked.
 */
export const CONNECTOR_REQUEST_MAX_CHARS = 100
/**
 * How long the confirmation stays before the form closes by itself.
 */
export const CONNECTOR_REQUEST_RESET_MS = 2000

const RequestForm = ({ onClose }: { readonly onClose: () => void }) => {
  const [text, setText] = useState("")
  const [isSubmitted, setSubmitted] = useState(false)
  // Cutting comes last because lower case can be longer than the original for some letters. "
  // Notion  " becomes "notion", and mere spaces become "", which blocks submitting.
  const toolName = text.trim().toLowerCase().slice(0, CONNECTOR_REQUEST_MAX_CHARS)

  const form = useRef<HTMLFormElement>(null)
  const field = useRef<HTMLInputElement>(null)
  // The Request button that was pressed has gone, so the field takes over the focus.
  useEffect(() => field.current?.focus(), [])

  // The parent passes a new onClose on each render. As an effect event it stays out of the
  // dependencies, so a render does not restart the timer.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!isSubmitted) return
    const timer = setTimeout(() => close(), CONNECTOR_REQUEST_RESET_MS)
    // Escape can close the form during the wait; without this the timer would fire after it is
    // gone.
    return () => clearTimeout(timer)
  }, [isSubmitted])

  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    // Guarantees one event per opened form, even if submit fires again during the confirmation.
    if (isSubmitted || !toolName) return
    getAnalytics().trackEvent("settings.connector.requested", { toolName })
    setSubmitted(true)
    form.current?.focus({ preventScroll: true }) // Its controls are about to be disabled.
  }

  return (
    <form ref={form} tabIndex={-1} className="flex w-full flex-col gap-2 outline-hidden" onSubmit={submit}>
      <Input
        ref={field}
        aria-label="Add your tool"
        placeholder="Add your tool"
        maxLength={CONNECTOR_REQUEST_MAX_CHARS}
        disabled={isSubmitted}
        value={text}
        onChange={({ target }) => setText(target.value)}
        trailing={
          <Button
            type="button"
            variant="ghost"
            size="icon-sm"
            aria-label="Clear"
            disabled={isSubmitted}
            onClick={onClose}
          >
            <Icon icon="ph:x" />
          </Button>
        }
      />
      {!isSubmitted && (
        <Button type="submit" variant="outline" disabled={!toolName}>
          Submit
        </Button>
      )}
      <output
        className={isSubmitted ? buttonVariants({ variant: "active", className: "pointer-events-none" }) : "sr-only"}
      >
        {isSubmitted && (
          <>
            <Icon icon="ph:check" className="text-success" />
            Submitted
          </>
        )}
      </output>
    </form>
  )
}

/** Takes the name of a tool that the directory lacks. The request is an analytics event and nothing more. */
export const ConnectorRequestCard = ({ className }: { readonly className?: string }) => {
  const [isFormOpen, setFormOpen] = useState(false)
  const card = useRef<HTMLDivElement>(null)
  const closeForm = () => {
    // The form also closes by itself, when the user may be typing elsewhere.
    if (card.current?.contains(document.activeElement)) card.current.focus({ preventScroll: true })
    setFormOpen(false)
  }

  // The listener is bound once, but this reads isFormOpen when the key is pressed. Null means
  // there is nothing to close here.
  const escapeAction = useEffectEvent(() => (isFormOpen ? closeForm : null))
  useEffect(
    () =>
      bindEscapeInside(window, {
        // Tests against the whole card and not just the field, since the focus moves to the form
        // after submitting and to the card after closing.
        isInside: (target) => card.current?.contains(target as Node | null) === true,
        action: () => escapeAction(),
      }),
    [],
  )

  return (
    <Card ref={card} tabIndex={-1} className={cn("relative flex flex-col gap-3 p-4 outline-hidden", className)}>
      <p className="flex items-center gap-2 type-button">
        <Icon icon="ph:plugs" className="text-muted-foreground" />
        Missing a connector?
      </p>
      {isFormOpen ? (
        <RequestForm onClose={closeForm} />
      ) : (
        <Button variant="outline" onClick={() => setFormOpen(true)}>
          Request
        </Button>
      )}
    </Card>
  )
}
