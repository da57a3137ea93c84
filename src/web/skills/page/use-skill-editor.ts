import { useEffect, useEffectEvent, useRef, useState } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { logRejectionLabelled } from "#web/base/log-rejection.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { useInvocableSkills } from "../data/skill-queries.ts"
import type { Completion, SkillWriteOutcome } from "../data/skill-write-outcome.ts"
import { useSkillNotices } from "../data/use-skill-notices.tsx"
import { useSkillWrites } from "../data/use-skill-writes.ts"
import { isGivenAway } from "../skill-permissions.ts"
import { skillTryState } from "./skill-try-state.ts"
import { useDraftLeaveGuard } from "./use-draft-leave-guard.ts"
import { useShownDocument } from "./use-shown-document.ts"

interface Edit {
  readonly draft: string
  readonly startText: string
  /** The text to compare with newer versions. Null while the saved overlay is shown, which the backend may reformat. */
  readonly baseText: string | null
  readonly expectedUpdatedAt: string | null
  readonly refusal: string | null
  readonly isDiscardAsked: boolean
}

/** The state and writes of a skill's page. `leave` is called at most once, when the caller loses access to the skill. */
export const useSkillEditor = (skill: ManagedSkill, leave: () => void) => {
  const writes = useSkillWrites()
  const notices = useSkillNotices()
  const { showToast } = useGlobalToast()
  const { isOverlaid, setSavedOverlay, skillDocument } = useShownDocument(skill)
  const { text } = skillDocument

  const [edit, setEdit] = useState<Edit | null>(null)
  const [saving, setSaving] = useState(false)
  const [toggling, setToggling] = useState(false)
  const [choosing, setChoosing] = useState(false)
  const changeEdit = (change: Partial<Edit>) => setEdit((held) => held && { ...held, ...change })
  if (edit?.baseText === null && !isOverlaid && text !== null) changeEdit({ baseText: text })

  const dirty = edit !== null && edit.draft !== edit.startText
  const guard = useDraftLeaveGuard(dirty)

  const isMounted = useIsMounted()
  const hasLeft = useRef(false)
  const leavePage = () => {
    if (hasLeft.current || !isMounted()) return
    hasLeft.current = true
    guard.release()
    leave()
  }

  const onMissing = useEffectEvent(() => {
    writes.forgetGone()
    leavePage()
  })
  useEffect(() => {
    if (skillDocument.status === "missing") onMissing()
  }, [skillDocument.status])

  const save = async ({ draft, expectedUpdatedAt }: Edit) => {
    setSaving(true)
    const outcome = await writes.saveDocument(skill.id, draft, expectedUpdatedAt)
    setSaving(false)
    if (outcome.kind === "gone") return leavePage()
    if (outcome.kind === "refused") return changeEdit({ refusal: outcome.message })
    setSavedOverlay({ text: draft, updatedAt: outcome.value.updatedAt })
    setEdit(null)
    showToast({ title: "Skill saved" })
  }

  const rename = async (name: string, completion: Completion) => {
    const outcome = await writes.rename(skill.id, name)
    if (outcome.kind === "gone") leavePage()
    else completion(outcome.kind === "refused" ? outcome.message : null)
  }

  /** Sets the flag, and returns the callback that clears it when the write has settled. */
  const flagUntilSettled = (setFlag: (isInFlight: boolean) => void) => {
    setFlag(true)
    return (outcome: SkillWriteOutcome<ManagedSkill>) => {
      setFlag(false)
      if (outcome.kind === "gone" || (outcome.kind === "done" && isGivenAway(outcome.value))) leavePage()
    }
  }

  return {
    skillDocument,
    draft: edit?.draft ?? null,
    editing: edit !== null,
    dirty,
    saving,
    toggling,
    choosing,
    refusal: edit?.refusal ?? null,
    changedElsewhere:
      edit?.refusal === null &&
      edit.baseText !== null &&
      text !== null &&
      text !== edit.baseText &&
      text !== edit.draft,
    tryState: skillTryState(skill, useInvocableSkills()),

    startEditing: (): void =>
      setEdit({
        draft: text ?? "",
        startText: text ?? "",
        baseText: isOverlaid ? null : text,
        expectedUpdatedAt: skillDocument.status === "ready" ? skillDocument.updatedAt : null,
        refusal: null,
        isDiscardAsked: false,
      }),
    setDraft: (draft: string): void => {
      if (!saving) changeEdit({ draft, refusal: null })
    },
    cancelEditing: (): void => (dirty ? changeEdit({ isDiscardAsked: true }) : setEdit(null)),
    save: (): void => {
      if (edit) logRejectionLabelled(save(edit), "Skill save")
    },
    discardPrompt: {
      open: guard.blocked || edit?.isDiscardAsked === true,
      keepEditing: (): void => {
        guard.stay()
        changeEdit({ isDiscardAsked: false })
      },
      discard: (): void => {
        guard.leave()
        setEdit(null)
      },
    },

    setEnabled: (on: boolean): void => notices.toggled(writes.setEnabled(skill.id, on), flagUntilSettled(setToggling)),
    setMyChoice: (on: boolean): void =>
      notices.toggled(writes.setMyChoice(skill.id, on), flagUntilSettled(setChoosing)),
    setShared: (shared: boolean): void => {
      const report = shared ? notices.toggled : notices.madePrivate
      report(writes.setShared(skill.id, shared), flagUntilSettled(setToggling))
    },
    rename: (name: string, completion: Completion): void =>
      logRejectionLabelled(rename(name, completion), "Skill rename"),
    remove: (): void =>
      notices.removed(writes.remove(skill.id), ({ kind }) => {
        if (kind !== "refused") leavePage()
      }),
  }
}
export type SkillEditor = ReturnType<typeof useSkillEditor>

export const DRAFT_BLOCKS_HINT = "Save or discard your draft first"
