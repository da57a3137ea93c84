import { type SubmitEvent, useEffect, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { ONBOARDING_CALL_MINUTES } from "#web/api/onboarding/booking-clock.ts"
import { useServerNow } from "./server-clock.ts"

const ERRORS = {
  unreadable: "That doesn’t read as a date and time — check it against your calendar invite.",
  over: "That session would already be over — check the date and time against your calendar invite.",
}

/** What is wrong with a start that the user has typed, if anything. */
export const startError = (startsAt: Date, now: number): keyof typeof ERRORS | null => {
  if (Number.isNaN(startsAt.getTime())) return "unreadable"
  return startsAt.getTime() + ONBOARDING_CALL_MINUTES * 60_000 <= now ? "over" : null
}

interface Props {
  /** The form has just opened where the user may not be looking. */
  readonly takesFocus: boolean
  readonly recording: boolean
  readonly onConfirm: (startsAt: Date) => void
}

/** For a booking that the scheduler's page didn't report. */
export const ManualTimeForm = ({ onConfirm, recording, takesFocus }: Props) => {
  const serverNow = useServerNow()
  const [text, setText] = useState("")
  const [error, setError] = useState<keyof typeof ERRORS | null>(null)

  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (takesFocus) field.current?.focus()
  }, [takesFocus])

  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    const startsAt = new Date(text)
    const found = startError(startsAt, serverNow())
    setError(found)
    if (!found) onConfirm(startsAt)
  }

  return (
    <form noValidate className="flex flex-col items-start gap-3" onSubmit={submit}>
      <TextField
        ref={field}
        label="Your onboarding start time, from your calendar invite"
        type="datetime-local"
        required
        value={text}
        error={error && ERRORS[error]}
        onChange={(event) => {
          setText(event.target.value)
          setError(null)
        }}
      />
      <Button type="submit" variant="secondary" disabled={recording}>
        {recording ? "Confirming…" : "Confirm my time"}
      </Button>
    </form>
  )
}
