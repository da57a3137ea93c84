/*
 * Finds a name that no other automation has. Names are compared without regard to case, and a
 * taken one gets a number that counts up until the result is free.
 */
import { clipped } from "#contract/common/text.ts"
import { AUTOMATION_NAME_MAX } from "#web/api/automations/automation.ts"

export type NamedAutomations = ReadonlyArray<{ readonly automation: { readonly name: string } }>

export const isNameTaken = (name: string, others: NamedAutomations): boolean =>
  others.some(({ automation }) => automation.name.toLowerCase() === name.toLowerCase())

export const uniqueAutomationName = (wanted: string, existing: NamedAutomations): string => {
  for (let number = 1; ; number++) {
    const suffix = number === 1 ? "" : ` · ${number}`
    // The suffix is taken off the limit before clipping, so the result still fits: " · 2" leaves
    // four characters less for the name.
    const name = clipped(wanted.trim(), AUTOMATION_NAME_MAX - suffix.length).trimEnd() + suffix
    if (!isNameTaken(name, existing)) return name
  }
}
