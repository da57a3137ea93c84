/*
 * Turns the outcomes of skill writes into toasts. `created` and `duplicated` are called once the
 * result is known, while the notices made by `reporter` take the write's promise and wait for it
 * themselves. Both routes show a refusal's own message as an error.
 */
import { ToastAction } from "#design-system/toasts/toast.tsx"
import { type ToastRequest, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { logRejectionLabelled } from "#web/base/log-rejection.ts"
import { authorNameOf } from "../skill-labels.ts"
import { isGivenAway } from "../skill-permissions.ts"
import type { SkillWriteOutcome } from "./skill-write-outcome.ts"
import { DUPLICATE_FAILED } from "./use-skill-writes.ts"

export type OpenSkill = (id: string) => void

const UNSUPPORTED_FILE =
  "This file type isn't supported. Upload a .md or .markdown file, or a .zip or .skill archive that contains a SKILL.md."

const openAction = (id: string, open: OpenSkill) => (
  <ToastAction altText="Open the skill" onClick={() => open(id)}>
    Open
  </ToastAction>
)

/**
 * The description names the author only when `isGivenAway` holds; otherwise the title stands
 * alone.
 */
const madePrivateToast = (skill: ManagedSkill): ToastRequest => ({
  title: "Skill made private",
  description: isGivenAway(skill) ? `It now applies to ${authorNameOf(skill)} alone.` : undefined,
})

/** The toasts that report a write's outcome. An `after` callback hears the outcome first. */
export const useSkillNotices = () => {
  const { showToast } = useGlobalToast()
  const showError = (title: string) => showToast({ variant: "error", title })

  // Takes the log label and an optional success toast, and returns the notice. Without
  // `doneToast`, as for `toggled`, success stays silent. "gone" shows no toast here, so a caller
  // that wants to react to it does so in `after`.
  const reporter =
    <A,>(label: string, doneToast?: (value: A) => ToastRequest) =>
    (write: Promise<SkillWriteOutcome<A>>, after?: (outcome: SkillWriteOutcome<A>) => void): void => {
      const report = (outcome: SkillWriteOutcome<A>) => {
        after?.(outcome)
        if (outcome.kind === "refused") showError(outcome.message)
        if (outcome.kind === "done" && doneToast) showToast(doneToast(outcome.value))
      }
      // Also catches an error thrown by `after` or by the toast, since `report` runs inside the
      // chain.
      logRejectionLabelled(write.then(report), label)
    }

  return {
    created: (id: string, open: OpenSkill): void => showToast({ title: "Skill created", action: openAction(id, open) }),
    uploadUnsupported: (): void =>
      showToast({ variant: "error", title: "Upload failed", description: UNSUPPORTED_FILE }),
    // "gone" carries no message, so it gets the same text that the write uses as its fallback.
    duplicated: (outcome: SkillWriteOutcome<ManagedSkill>, open: OpenSkill): void => {
      if (outcome.kind === "done") showToast({ title: "Skill duplicated", action: openAction(outcome.value.id, open) })
      else showError(outcome.kind === "refused" ? outcome.message : DUPLICATE_FAILED)
    },
    toggled: reporter<ManagedSkill>("Skill toggle"),
    madePrivate: reporter("Skill made private", madePrivateToast),
    removed: reporter<void>("Skill delete", () => ({ title: "Skill deleted" })),
  }
}
