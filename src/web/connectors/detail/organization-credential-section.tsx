/*
 * Shows whether an organisation's credential for a provider is set, and lets those who may manage
 * it save, replace or clear it. The status arrives through props and decides what is rendered:
 * setup instructions with the form when the credential is missing, and the two buttons when it is
 * set. Both buttons first ask in a dialog; after that, Replace only opens the form while Clear
 * sends its request at once. Errors and announcements go up to the parent through callbacks.
 * Because a step often removes the control that had the focus, the section itself can take it.
 */
import { type SyntheticEvent, useEffect, useEffectEvent, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { ConfirmDialog } from "#design-system/dialogs/confirm-dialog.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { SESSION_REPLAY_BLOCK_CLASS } from "#design-system/styles/shared-classes.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { formatRequestDate } from "../approval/approval-rules.ts"
import { CopyableUrl, NumberedSteps } from "../approval/setup-instructions.tsx"
import type { OrganizationCredentialStatus } from "../data-sources/data-source-status.ts"
import { useDataSourceConnections } from "../data-sources/use-data-source-connections.ts"

interface FormProps {
  readonly provider: string
  /**
   * False while there is no redirect URL. The fields can then be filled in, but Save stays
   * disabled.
   */
  readonly canSave: boolean
  /** Resolves with whether the values were saved. */
  readonly onSave: (key: string, secret: string) => Promise<boolean>
  /**
   * Given only when a credential is already set, since a first setup has nothing to go back to.
   */
  readonly onCancel?: (() => void) | undefined
}

/** The only place that ever holds the secret. */
const CredentialForm = ({ provider, canSave, onSave, onCancel }: FormProps) => {
  const [key, setKey] = useState("")
  const [secret, setSecret] = useState("")
  const [isSaving, setSaving] = useState(false)
  // Trimming serves only the test for emptiness, so a key of two spaces counts as missing. The
  // values go to onSave as they were typed.
  const isSaveDisabled = isSaving || !canSave || key.trim() === "" || secret.trim() === ""

  const submit = async (event: SyntheticEvent) => {
    event.preventDefault()
    // The handler checks for itself instead of relying on the disabled button, so a submit event
    // during a save starts no second one.
    if (isSaveDisabled) return
    setSaving(true)
    // After a failure both values stay, so the user can try again without retyping. After a
    // success they are dropped from the state, even if the form is still on screen until the
    // status changes.
    if (await onSave(key, secret)) {
      setKey("")
      setSecret("")
    }
    setSaving(false)
  }

  // The replay block class sits on the form and not on a single field, so it covers the key as
  // well as the secret.
  return (
    <form
      className={cn("grid gap-3 sm:grid-cols-2", SESSION_REPLAY_BLOCK_CLASS)}
      onSubmit={(event) => void submit(event)}
    >
      <TextField
        id={`ds-credential-key-${provider}`}
        label="Key"
        autoComplete="off"
        spellCheck={false}
        value={key}
        onChange={({ target }) => setKey(target.value)}
      />
      <TextField
        id={`ds-credential-secret-${provider}`}
        label="Secret"
        type="password"
        autoComplete="off"
        value={secret}
        onChange={({ target }) => setSecret(target.value)}
      />
      <div className="flex gap-2 sm:col-span-2">
        <Button type="submit" variant="outline" disabled={isSaveDisabled}>
          {isSaving ? "Saving…" : "Save"}
        </Button>
        {onCancel && (
          <Button type="button" variant="ghost" disabled={isSaving} onClick={onCancel}>
            Cancel
          </Button>
        )}
      </div>
    </form>
  )
}

/**
 * Null and an empty list both fall back to the general sentence, where a null hint simply adds
 * nothing. Both branches end in a colon because the section puts the copyable URL right below
 * them.
 */
const CredentialInstructions = ({ steps, hint }: { steps: ReadonlyArray<string> | null; hint: string | null }) =>
  steps?.length ? (
    <>
      <NumberedSteps steps={steps} />
      <FieldNote className="-mb-1.5">Redirect URL:</FieldNote>
    </>
  ) : (
    <FieldNote className="-mb-1.5">Register an app with this exact redirect URL{hint && ` at ${hint}`}:</FieldNote>
  )

/**
 * The date is left out when formatRequestDate yields nothing: a teammate's change then reads
 * "Cleared by a teammate" and ends there.
 */
const changeLine = (verb: "Set" | "Cleared", byMe: boolean, time: string | null): string => {
  const date = formatRequestDate(time)
  return `${verb} by ${byMe ? "you" : "a teammate"}${date ? ` on ${date}` : ""}`
}

interface Props {
  readonly provider: string
  readonly connectorLabel: string
  readonly credentialLabel: string
  readonly credentialLocationHint: string | null
  readonly credentialSteps: ReadonlyArray<string> | null
  readonly organizationCredential: OrganizationCredentialStatus
  /** Null when a new action starts. */
  readonly onActionError: (message: string | null) => void
  readonly onLiveMessage: (message: string) => void
}

/** The Key and Secret of the application that the organisation registered at the provider. Key it by the provider. */
export const OrganizationCredentialSection = (props: Props) => {
  const { provider, connectorLabel, credentialLabel, onActionError, onLiveMessage } = props
  // A status that says nothing about canManage counts as permission; only an explicit false hides
  // the controls.
  const { canManage = true, clearedAt, clearedByMe, redirectUri, setAt, setByMe, source } = props.organizationCredential
  const { clearOrganizationCredential, setOrganizationCredential } = useDataSourceConnections()
  // Shows the form over a credential that is already set. While it is true, the Replace and Clear
  // buttons are hidden.
  const [isReplacing, setReplacing] = useState(false)
  // The question stays while its dialog fades.
  const [question, setQuestion] = useState({ isOpen: false, isConfirmed: false, verb: "Clear" as "Clear" | "Replace" })
  const closeQuestion = () => setQuestion({ ...question, isOpen: false })

  // Each step removes the control that was pressed.
  const section = useRef<HTMLElement>(null)
  // The section's tabIndex of -1 lets a script focus it without adding a stop to the tab order.
  const focusSection = () => section.current?.focus({ preventScroll: true })
  // Runs as the dialog gives up the focus. After a cancel the dialog's own behaviour stands, since
  // the pressed button is still there. After a confirmation that button is going away, so the
  // default is prevented and a new place is chosen.
  const focusAfterQuestion = (event: Event) => {
    if (!question.isConfirmed) return
    event.preventDefault()
    // The form renders its Key field first, so the first input in the section is the one to fill
    // in after Replace. After Clear, or if there is no input, the section takes the focus.
    const keyField = isReplacing && section.current?.querySelector("input")
    if (keyField) keyField.focus()
    else focusSection()
  }
  const stopReplacing = () => {
    setReplacing(false)
    focusSection()
  }

  // An effect event reads the provider and source of the moment without being a dependency. With
  // the empty list below, one view is sent per mount, and a later change of source sends none.
  const trackView = useEffectEvent(() =>
    getAnalytics().trackEvent("datasource.organization_credential.setup_viewed", { provider, source }),
  )
  useEffect(() => trackView(), [])

  // The returned boolean tells the form whether to empty its fields, so a failure has to return
  // false after its error is reported.
  const save = async (key: string, secret: string) => {
    onActionError(null)
    const outcome = await setOrganizationCredential(provider, key, secret)
    if (outcome._tag === "failure") {
      onActionError(outcome.error)
      return false
    }
    // On a first setup nothing was being replaced, and this call only moves the focus from the
    // form, which goes once the status says the credential is set.
    stopReplacing()
    onLiveMessage(`${connectorLabel} credentials saved`)
    return true
  }

  // Moves no focus itself: focusAfterQuestion does that when the dialog closes.
  const clear = async () => {
    onActionError(null)
    const outcome = await clearOrganizationCredential(provider)
    if (outcome._tag === "failure") onActionError(outcome.error)
    else onLiveMessage(`${connectorLabel} credentials cleared`)
  }

  // Replace changes nothing at the provider yet: it opens the form, and the old credential stays
  // until a save. The confirmed flag is set together with the closing, so focusAfterQuestion can
  // tell this from a cancel.
  const confirm = () => {
    setQuestion({ ...question, isOpen: false, isConfirmed: true })
    if (question.verb === "Replace") setReplacing(true)
    else void clear()
  }

  const isSet = source === "organization"
  // Someone who may not manage still sees the instructions and the redirect URL of a missing
  // credential, but neither form nor buttons. With the source "unavailable" nobody gets controls,
  // as it is unknown what they would act on. The dialog also depends on canManage, so it closes if
  // that right is lost while it is open.
  return (
    <section
      ref={section}
      tabIndex={-1}
      aria-label={credentialLabel}
      className="flex flex-col gap-3 rounded border p-4 outline-hidden"
    >
      <div className="flex flex-wrap items-center justify-between gap-3">
        <div className="flex min-w-0 flex-col gap-1">
          <h3 className="type-title">{credentialLabel}</h3>
          {source === "unavailable" && <FieldNote>{connectorLabel} status could not be loaded — try again.</FieldNote>}
          {isSet && <FieldNote>{changeLine("Set", setByMe, setAt)}</FieldNote>}
          {source === "missing" && clearedAt && <FieldNote>{changeLine("Cleared", clearedByMe, clearedAt)}</FieldNote>}
        </div>
        {isSet && canManage && !isReplacing && (
          <div className="flex gap-2">
            {(["Replace", "Clear"] as const).map((verb) => (
              <Button
                key={verb}
                variant="outline"
                size="sm"
                onClick={() => setQuestion({ isOpen: true, isConfirmed: false, verb })}
              >
                {verb}
              </Button>
            ))}
          </div>
        )}
      </div>
      {source === "missing" &&
        (redirectUri === null ? (
          <FieldNote>Connector setup is unavailable in this environment.</FieldNote>
        ) : (
          <>
            <CredentialInstructions steps={props.credentialSteps} hint={props.credentialLocationHint} />
            <CopyableUrl
              url={redirectUri}
              onCopied={() => onLiveMessage("Redirect URL copied")}
              onCopyFailed={() => onLiveMessage("Couldn't copy the URL — select it and copy manually")}
            />
          </>
        ))}
      {canManage && (source === "missing" || (isSet && isReplacing)) && (
        <CredentialForm
          provider={provider}
          canSave={redirectUri !== null}
          onSave={save}
          onCancel={isSet ? stopReplacing : undefined}
        />
      )}
      <ConfirmDialog
        open={canManage && question.isOpen}
        onOpenChange={closeQuestion}
        heading={`${question.verb} these credentials?`}
        body={`Every member of your organization, including you, will need to reconnect ${connectorLabel}.`}
        confirmLabel={`${question.verb} credential`}
        onConfirm={confirm}
        onCloseAutoFocus={focusAfterQuestion}
      />
    </section>
  )
}
