/*
 * Renders the form for an automation, with the fields in a scrolling area above Cancel and Save.
 * The form hook holds the values and decides what is refused or locked; the fields show its values
 * and report edits back as partial changes or through its handlers. Save is enabled only while the
 * hook supplies a save function, and Cancel asks first if there is an unsaved draft.
 */
import { type ReactNode, type Ref, useEffect, useId, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { AUTOMATION_NAME_MAX, type PostTarget } from "#web/api/automations/automation.ts"
import { DiscardDraftDialog } from "#web/skills/dialogs/discard-draft-dialog.tsx"
import { formatCount } from "../labels/automation-labels.ts"
import { EnabledConnectorsField } from "./enabled-connectors-field.tsx"
import { EventFilterFields } from "./event-filter-fields.tsx"
import { EventTypeField } from "./event-type-field.tsx"
import { InstructionsField } from "./instructions-field.tsx"
import { LabelledSelect, type SelectItem } from "./labelled-select.tsx"
import { TriggerTimingField } from "./trigger-timing-field.tsx"
import { type AutomationFormOptions, useAutomationForm } from "./use-automation-form.ts"

/**
 * The complete list of targets. The form leaves out "origin" unless the automation being edited
 * already posts there.
 */
export const POST_TARGET_OPTIONS: ReadonlyArray<SelectItem<PostTarget>> = [
  { value: "subject", label: "The meeting's thread" },
  { value: "origin", label: "This thread" },
  { value: "new", label: "A new thread for each run" },
]

/**
 * The form fixes the value to "event" and passes no change handler, so this list tells the user
 * what exists and doesn't set anything.
 */
const TRIGGER_KINDS = [
  { value: "time", label: "Time based", unavailable: "Coming soon" },
  { value: "event", label: "Event based" },
]

/**
 * The generated id ties each section to its own heading, so several sections can stand in one form
 * without a clash.
 */
const FormSection = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId} className="mt-1 flex flex-col gap-4 border-t border-border-subtle pt-5">
      <h3 id={headingId} className="type-title">
        {title}
      </h3>
      {children}
    </section>
  )
}

interface Props extends AutomationFormOptions {
  /**
   * Goes to the name input, so that the parent can reach that element. The other props are passed
   * to the form hook unchanged.
   */
  readonly nameRef: Ref<HTMLInputElement>
}

export const AutomationForm = ({ nameRef, ...options }: Props) => {
  const editor = useAutomationForm(options)
  const { change, events, form, isLocked, reason, save } = editor
  const { mode, onClose } = options
  // The setter doubles as the dialog's onOpenChange: true asks the question, false takes it away.
  const [isDiscardAsked, askToDiscard] = useState(false)
  // Reads the automation given in the mode and not the form's current value, so "This thread"
  // stays on offer after the user has switched to another target.
  const offersOrigin = mode.kind === "edit" && mode.automation.postTarget === "origin"

  // Save stays in view while the fields scroll, so the refused field may not be.
  const fields = useRef<HTMLDivElement>(null)
  // Effects run after the render is committed, so the refused field's alert can already be found.
  // The first alert in document order is scrolled to the centre. An unchanged reason doesn't
  // scroll again, which leaves the view alone while the user types.
  useEffect(() => {
    if (reason) fields.current?.querySelector("[role=alert]")?.scrollIntoView({ block: "center" })
  }, [reason])

  // The name's counter appears only at the maximum, where maxLength stops further typing and the
  // user needs to see why. The timing field waits for a chosen event type and for at least one
  // type that is available. While the form is locked the name is read-only and not disabled, so
  // its text can still be focused and copied; Cancel is disabled then too.
  return (
    <form
      noValidate
      className="flex min-h-0 flex-col low:shrink-0"
      onSubmit={(event) => {
        // Stops the browser's own submit, which would load a page. In the same way noValidate
        // keeps its built-in messages away, leaving refusals to the fields' own errors.
        event.preventDefault()
        // Without a save function the button is disabled, and a submit event that still comes does
        // nothing.
        save?.()
      }}
    >
      <div ref={fields} className="relative flex min-h-0 flex-col gap-4 overflow-y-auto px-6 py-5">
        <TextField
          ref={nameRef}
          label="Name"
          placeholder="Prepare before meetings"
          autoComplete="off"
          dir="auto"
          maxLength={AUTOMATION_NAME_MAX}
          value={form.name}
          readOnly={isLocked}
          error={editor.isNameRefused && "You already have an automation with this name."}
          helpText={
            form.name.length >= AUTOMATION_NAME_MAX &&
            `${formatCount(form.name.length)} / ${formatCount(AUTOMATION_NAME_MAX)}`
          }
          onChange={({ target }) => change({ name: target.value })}
        />
        <InstructionsField
          value={form.instructions}
          isRefused={reason === "instructions_length"}
          readOnly={isLocked}
          onChange={(instructions) => change({ instructions })}
        />
        <div className="grid gap-4 sm:grid-cols-2">
          <LabelledSelect label="When it runs" value="event" items={TRIGGER_KINDS} disabled={isLocked} />
          <EventTypeField
            events={events}
            value={form.eventType}
            disabled={isLocked}
            onChange={editor.chooseEventType}
          />
        </div>
        {form.eventType !== undefined && events.eventTypes.some(({ available }) => available) && (
          <TriggerTimingField
            timing={form.timing}
            isRefused={editor.isTimingRefused}
            disabled={isLocked}
            onChange={(timing) => change({ timing })}
          />
        )}
        <FormSection title="Event filters">
          <EventFilterFields
            events={events}
            eventType={form.eventType}
            filter={form.filter}
            disabled={isLocked}
            onChange={(filter) => change({ filter })}
          />
          <LabelledSelect
            label="Where it posts"
            value={form.postTarget}
            items={POST_TARGET_OPTIONS.filter(({ value }) => value !== "origin" || offersOrigin)}
            disabled={isLocked}
            onValueChange={(postTarget) => change({ postTarget })}
          />
        </FormSection>
        <FormSection title="Enabled connectors">
          <EnabledConnectorsField
            choice={form}
            held={editor.heldConnectors}
            refused={editor.refusedConnectors}
            disabled={isLocked}
            onSwitch={editor.switchConnector}
            onRequire={editor.requireConnector}
          />
        </FormSection>
      </div>
      <DialogFooter className="flex-row justify-end border-t border-border-subtle px-6 py-4">
        <Button
          type="button"
          variant="ghost"
          disabled={isLocked}
          onClick={() => (editor.hasUnsavedDraft ? askToDiscard(true) : onClose())}
        >
          Cancel
        </Button>
        <Button type="submit" disabled={!save}>
          Save
        </Button>
      </DialogFooter>
      <DiscardDraftDialog open={isDiscardAsked} onOpenChange={askToDiscard} onConfirm={editor.discard} />
    </form>
  )
}
