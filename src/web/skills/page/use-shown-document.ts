import { useEffect, useEffectEvent, useState } from "react"
import type { ManagedSkill, SkillDocument } from "#web/api/skills/skill.ts"
import { type SkillDocumentView, useSkillDocument } from "../data/skill-queries.ts"

const isOlder = (time: string | null, than: string | null) =>
  time !== null && than !== null && Date.parse(time) < Date.parse(than)

/** A skill's document. Right after a save it is the saved text, until the refreshed read has arrived. */
export const useShownDocument = ({ id, updatedAt }: ManagedSkill) => {
  const read = useSkillDocument(id)
  const [savedOverlay, setSavedOverlay] = useState<SkillDocument | null>(null)

  // Also after a failed refresh, which would otherwise bring back the text from before the save.
  const isOverlaid =
    savedOverlay !== null &&
    read.status === "ready" &&
    (read.refreshing || isOlder(read.updatedAt, savedOverlay.updatedAt))
  if (savedOverlay && !isOverlaid) setSavedOverlay(null)

  // The list is polled, so it shows a teammate's save before the document is read again.
  const catchUpWith = useEffectEvent((listed: string | null) => {
    if (read.status === "ready" && !read.refreshing && isOlder(read.updatedAt, listed)) read.reload()
  })
  useEffect(() => catchUpWith(updatedAt), [updatedAt])

  const skillDocument: SkillDocumentView = isOverlaid ? { ...read, ...savedOverlay } : read
  return { skillDocument, isOverlaid, setSavedOverlay }
}
