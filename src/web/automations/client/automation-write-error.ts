import { Predicate, Schema } from "effect"
import { AutomationValidationReason } from "#web/api/automations/automation-errors.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

export interface AutomationWriteError {
  readonly error: string | null
  readonly reason: AutomationValidationReason | null
  /** The connectors at fault. */
  readonly refused: ReadonlyArray<string>
}

export const NO_AUTOMATION_WRITE_ERROR: AutomationWriteError = { error: null, reason: null, refused: [] }

const isReason = Schema.is(AutomationValidationReason)
const isTextList = Schema.is(Schema.Array(Schema.String))

export const toAutomationWriteError = (failure: unknown): AutomationWriteError => {
  const error = errorTagOf(failure)
  if (error !== "InvalidAutomation" || !Predicate.isObject(failure)) return { ...NO_AUTOMATION_WRITE_ERROR, error }
  const { connectors, reason } = failure
  return { error, reason: isReason(reason) ? reason : null, refused: isTextList(connectors) ? connectors : [] }
}
