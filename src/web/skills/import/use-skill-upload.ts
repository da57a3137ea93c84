import { useEffect, useRef, useState } from "react"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { logRejectionLabelled } from "#web/base/log-rejection.ts"
import { useManagedSkills } from "../data/skill-queries.ts"
import type { SkillAdding } from "../data/use-skill-adding.ts"
import { useSkillNotices } from "../data/use-skill-notices.tsx"
import { importReportLines } from "./import-report-lines.ts"
import { FILE_UNREADABLE, type ParsedSkillFile, readSkillFile } from "./read-skill-file.ts"

interface Choosing {
  readonly kind: "choosing"
  readonly reading: boolean
  readonly refusal: string | null
}

interface Preview extends Omit<ParsedSkillFile, "kind"> {
  readonly kind: "preview"
  readonly refusal: string | null
  readonly adding: boolean
}

interface Added {
  readonly kind: "added"
  readonly name: string
  readonly lines: ReadonlyArray<string>
}

/** `verdict` is the reason why the skill can't be added, if the page already knows one. */
export type SkillUploadView = Choosing | (Preview & { readonly verdict: string | null }) | Added

const IDLE: Choosing = { kind: "choosing", reading: false, refusal: null }
const NAME_TAKEN_MESSAGE = "A skill by that name already exists. Change the name in the file and upload it again."

const isSkillNameTaken = (name: string, skills: ReadonlyArray<ManagedSkill>) =>
  skills.some((skill) => skill.name === name || (skill.kind === "system" && skill.id === name))

export const useSkillUpload = (adding: Pick<SkillAdding, "upload">) => {
  const { skills } = useManagedSkills()
  const notices = useSkillNotices()
  const [state, setState] = useState<Choosing | Preview | Added>(IDLE)
  const view: SkillUploadView =
    state.kind === "preview"
      ? { ...state, verdict: isSkillNameTaken(state.name, skills) ? NAME_TAKEN_MESSAGE : null }
      : state

  const running = useRef<AbortController>(null)
  useEffect(() => () => running.current?.abort(), [])

  /** Aborts the previous step, so that its result is ignored. */
  const beginStep = (shown: typeof state): AbortSignal => {
    running.current?.abort()
    running.current = new AbortController()
    setState(shown)
    return running.current.signal
  }

  const read = async (file: File) => {
    const signal = beginStep({ ...IDLE, reading: true })
    const reading = await readSkillFile(file, signal).catch((error: unknown) => {
      if (!signal.aborted) setState({ ...IDLE, refusal: FILE_UNREADABLE })
      throw error
    })
    if (signal.aborted) return
    if (reading.kind === "parsed") return setState({ ...reading, kind: "preview", refusal: null, adding: false })
    setState({ ...IDLE, refusal: reading.kind === "refused" ? reading.message : null })
    if (reading.kind === "unsupported") notices.uploadUnsupported()
  }

  const add = (): void => {
    if (view.kind !== "preview" || view.adding || view.verdict !== null) return
    const signal = beginStep({ ...view, refusal: null, adding: true })
    adding.upload(view.text, (outcome) => {
      if (signal.aborted) return
      if (outcome.kind === "refused") return setState({ ...view, refusal: outcome.message })
      const { report, skill } = outcome.value
      setState({ kind: "added", name: skill.name, lines: importReportLines(report, view.leftBehind) })
    })
  }

  return {
    view,
    choose: (file: File): void => logRejectionLabelled(read(file), "Skill upload read"),
    add,
    reset: (): void => void beginStep(IDLE),
  }
}
