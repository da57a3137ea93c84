import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { use, useEffect, useEffectEvent, useRef, useState } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { logRejectionLabelled } from "#web/base/log-rejection.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { useInvocableSkills } from "../data/skill-queries.ts"
import type { Completion, SkillWriteOutcome } from "../data/skill-write-outcome.ts"
import { useSkillNotices } from "../data/use-skill-notices.tsx"
import { useSkillWrites } from "../data/use-skill-writes.ts"
import { isGivenAway } from "../skill-permissions.ts"
import { isDirty, type SkillEdit, skillEditAtom } from "./skill-edit.ts"
import { skillTryState } from "./skill-try-state.ts"
import { useDraftLeaveGuard } from "./use-draft-leave-guard.ts"
import { useShownDocument } from "./use-shown-document.ts"

/** The state and writes of a skill's page. `leave` is called at most once, when the caller loses access to the skill. */
export const useSkillEditor = (skill: ManagedSkill, leave: () => void) => {
  const writes = useSkillWrites()
  const notices = useSkillNotices()
  const { showToast } = useGlobalToast()
  const { isOverlaid, setSavedOverlay, skillDocument } = useShownDocument(skill)
  const { text } = skillDocument

  const registry = use(RegistryContext)
  const editAtom = skillEditAtom(skill.id)
  const edit = useAtomValue(editAtom)
  const setEdit = (next: SkillEdit | null) => registry.set(editAtom, next)
  const [refusal, setRefusal] = useState<string | null>(null)
  const [saving, setSaving] = useState(false)
  const [toggling, setToggling] = useState(false)
  const [choosing, setChoosing] = useState(false)

  const needsBase = edit?.baseText === null && !isOverlaid && text !== null
  useEffect(() => {
    if (needsBase) registry.update(editAtom, (held) => held && { ...held, baseText: text })
  }, [registry, editAtom, needsBase, text])

  // The stored text, if it is what this editor has sent: the answer to a save can be lost. The draft continues from it.
  // The backend may have ended the text with another line break.
  const ownSave =
    skillDocument.status === "ready" && edit?.sentText?.trimEnd() === skillDocument.text.trimEnd()
      ? skillDocument
      : null

  const dirty = edit !== null && isDirty(edit)
  const forgetUntouched = useEffectEvent(() => {
    if (!dirty && edit) setEdit(null)
  })
  useEffect(() => () => forgetUntouched(), [])

  const isMounted = useIsMounted()
  const hasLeft = useRef(false)
  const leavePage = () => {
    if (hasLeft.current || !isMounted()) return
    hasLeft.current = true
    leave()
  }

  const answerLeaving = useDraftLeaveGuard(dirty, hasLeft)

  const onMissing = useEffectEvent(() => {
    writes.forgetGone()
    leavePage()
  })
  useEffect(() => {
    if (skillDocument.status === "missing") onMissing()
  }, [skillDocument.status])

  const save = async (edit: SkillEdit) => {
    const { draft, expectedUpdatedAt } = edit
    setEdit(edit)
    setSaving(true)
    const outcome = await writes.saveDocument(skill.id, draft, expectedUpdatedAt)
    setSaving(false)
    if (outcome.kind === "gone") return leavePage()
    if (outcome.kind === "refused") return setRefusal(outcome.message)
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
    refusal: edit && refusal,
    changedElsewhere:
      refusal === null &&
      ownSave === null &&
      edit !== null &&
      edit.baseText !== null &&
      text !== null &&
      text !== edit.baseText &&
      text !== edit.draft,
    tryState: skillTryState(skill, useInvocableSkills()),

    startEditing: (): void => {
      setRefusal(null)
      setEdit({
        draft: text ?? "",
        startText: text ?? "",
        baseText: isOverlaid ? null : text,
        expectedUpdatedAt: skillDocument.status === "ready" ? skillDocument.updatedAt : null,
      })
    },
    setDraft: (draft: string): void => {
      if (saving) return
      setRefusal(null)
      registry.update(editAtom, (held) => held && { ...held, draft })
    },
    endEditing: (): void => setEdit(null),
    /** The question that a navigation to another page waits for. */
    leaving: answerLeaving && {
      onOpenChange: (): void => answerLeaving(true),
      onConfirm: (): void => {
        setEdit(null)
        answerLeaving(false)
      },
    },
    save: (): void => {
      if (!edit) return
      const { draft, sentText = draft } = edit
      // While an earlier save is in doubt, the backend refuses this one, so `sentText` remains what it may have stored.
      const next = ownSave
        ? { ...edit, sentText: draft, baseText: ownSave.text, expectedUpdatedAt: ownSave.updatedAt }
        : { ...edit, sentText }
      logRejectionLabelled(save(next), "Skill save")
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
