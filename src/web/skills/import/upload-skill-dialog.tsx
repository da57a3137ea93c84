import { useEffect, useId, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { DialogClose, DialogFooter } from "#design-system/dialogs/dialog.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { usePendingDialog } from "#web/base/dialogs/use-pending-dialog.ts"
import type { SkillAdding } from "../data/use-skill-adding.ts"
import { CancelButton, type OpenState, SkillDialog } from "../dialogs/skill-dialog.tsx"
import { SkillIcon } from "../skill-icon.tsx"
import { SkillDropZone } from "./skill-drop-zone.tsx"
import { type SkillUploadView, useSkillUpload } from "./use-skill-upload.ts"

interface BodyProps {
  readonly view: SkillUploadView
  readonly onFile: (file: File) => void
}

const UploadSkillBody = ({ view, onFile }: BodyProps) => {
  const reportId = useId()
  if (view.kind === "choosing") {
    return (
      <div className="flex flex-col gap-3 wrap-anywhere">
        <SkillDropZone reading={view.reading} onFile={onFile} />
        {view.refusal !== null && <FieldNote isError>{view.refusal}</FieldNote>}
      </div>
    )
  }
  if (view.kind === "preview") {
    const problem = view.refusal ?? view.verdict
    return (
      <div className="flex gap-3 rounded border p-4">
        <SkillIcon size="row" />
        <div className="flex min-w-0 flex-col gap-1 wrap-anywhere">
          <p className="type-button">{view.name}</p>
          {problem !== null && <FieldNote isError>{problem}</FieldNote>}
          <FieldNote>{view.description}</FieldNote>
        </div>
      </div>
    )
  }
  return (
    <div className="rounded border p-4 wrap-anywhere">
      <p className="flex gap-2 type-button">
        <Icon icon="ph:check-circle" className="text-success" />
        Added {view.name}.
      </p>
      <p id={reportId} className="mt-4 type-micro text-muted-foreground">
        What changed on the way in
      </p>
      <ul
        aria-labelledby={reportId}
        className="mt-1.5 list-disc space-y-1 pl-4.5 type-helper marker:text-muted-foreground"
      >
        {view.lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </div>
  )
}

/** A file dropped beside the drop zone would otherwise replace the page. */
const useDropsCancelled = (isActive: boolean) =>
  useEffect(() => {
    if (!isActive) return
    const cancel = (event: DragEvent) => event.preventDefault()
    window.addEventListener("dragover", cancel, true)
    window.addEventListener("drop", cancel, true)
    return () => {
      window.removeEventListener("dragover", cancel, true)
      window.removeEventListener("drop", cancel, true)
    }
  }, [isActive])

export const UploadSkillDialog = ({ open, onOpenChange, adding }: OpenState & { readonly adding: SkillAdding }) => {
  const { view, choose, add, reset } = useSkillUpload(adding)
  const dialog = usePendingDialog(open, onOpenChange, { inFlight: view.kind === "preview" && view.adding })
  useDropsCancelled(open)

  // Each step removes the button that had the focus.
  const mainButton = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (view.kind !== "choosing") mainButton.current?.focus()
  }, [view.kind])

  return (
    <SkillDialog
      open={open}
      onOpenChange={dialog.onOpenChange}
      // Only after the fade-out, during which the drop zone would otherwise appear again.
      onCloseAutoFocus={reset}
      title="Upload skill"
      description="Works with skills exported from Claude, ChatGPT, or Codex (Agent Skills SKILL.md format)."
      className="sm:max-w-lg"
    >
      <UploadSkillBody view={view} onFile={choose} />
      <DialogFooter>
        {view.kind === "added" ? (
          <DialogClose>
            <Button ref={mainButton}>Done</Button>
          </DialogClose>
        ) : (
          <>
            <CancelButton disabled={dialog.pending} />
            <Button
              ref={mainButton}
              disabled={view.kind !== "preview" || view.verdict !== null || view.adding}
              onClick={add}
            >
              Add skill
            </Button>
          </>
        )}
      </DialogFooter>
    </SkillDialog>
  )
}
