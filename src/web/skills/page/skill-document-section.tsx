import { useEffect, useId, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { SegmentedControl, type SegmentedOption } from "#design-system/controls/segmented-control.tsx"
import { describedBy, FieldNote } from "#design-system/fields/field-note.tsx"
import { Textarea } from "#design-system/fields/textarea.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { DiscardDraftDialog } from "../dialogs/discard-draft-dialog.tsx"
import { CentredSpinner } from "../load-states.tsx"
import { SkillDocumentRendered, SkillDocumentSource } from "./skill-document-views.tsx"
import type { SkillEditor } from "./use-skill-editor.ts"

export type DocumentViewMode = "rendered" | "raw"

const VIEW_MODES: ReadonlyArray<SegmentedOption<DocumentViewMode>> = [
  { value: "rendered", label: "Rendered", icon: "ph:eye" },
  { value: "raw", label: "Raw", icon: "ph:code" },
]

/** Moves the focus only when editing begins or ends, not when this tab is selected again. */
const useEditingFocus = (editing: boolean, isEditBlocked: boolean) => {
  const textareaRef = useRef<HTMLTextAreaElement>(null)
  const editButtonRef = useRef<HTMLButtonElement>(null)
  const focusedFor = useRef(editing)
  useEffect(() => {
    if (focusedFor.current === editing || (!editing && isEditBlocked)) return
    focusedFor.current = editing
    const focused = document.activeElement
    if (editing) textareaRef.current?.focus()
    else if (!focused || focused === document.body) editButtonRef.current?.focus()
  }, [editing, isEditBlocked])
  return { textareaRef, editButtonRef }
}

interface Props {
  readonly editor: SkillEditor
  readonly canEdit: boolean
  readonly viewMode: DocumentViewMode
  readonly onViewModeChange: (mode: DocumentViewMode) => void
}

interface PanelProps extends Props {
  readonly text: string
  readonly isEditBlocked: boolean
}

const SkillDocumentPanel = ({ editor, canEdit, viewMode, onViewModeChange, text, isEditBlocked }: PanelProps) => {
  const { changedElsewhere, dirty, draft, editing, refusal, saving } = editor
  const { editButtonRef, textareaRef } = useEditingFocus(editing, isEditBlocked)
  const [isDiscardAsked, askToDiscard] = useState(false)
  const id = useId()
  const View = viewMode === "raw" ? SkillDocumentSource : SkillDocumentRendered
  return (
    <Card>
      <div className="flex h-12 items-center gap-2 border-b border-border-subtle pr-2 pl-4">
        <span className="mr-auto font-mono text-sm text-muted-foreground">/SKILL.md</span>
        {!editing && canEdit && (
          <Button
            ref={editButtonRef}
            variant="secondary"
            size="sm"
            disabled={isEditBlocked}
            onClick={editor.startEditing}
          >
            Edit
          </Button>
        )}
        {!editing && (
          <SegmentedControl
            iconOnly
            label="Document view"
            options={VIEW_MODES}
            value={viewMode}
            onValueChange={onViewModeChange}
          />
        )}
      </div>
      {draft === null ? (
        <View text={text} />
      ) : (
        <div className="flex flex-col gap-3 p-4">
          {changedElsewhere && (
            <output id={`${id}-note`} className="flex gap-2 type-helper">
              <Icon icon="ph:warning" className="mt-0.5 text-warning" />
              This skill changed since you opened it. Discard your draft to load the newer version.
            </output>
          )}
          {refusal !== null && (
            <FieldNote isError id={`${id}-refusal`} className="wrap-anywhere">
              {refusal}
            </FieldNote>
          )}
          <Textarea
            ref={textareaRef}
            aria-label="Skill document"
            aria-describedby={describedBy(changedElsewhere && `${id}-note`, refusal !== null && `${id}-refusal`)}
            rows={14}
            spellCheck={false}
            readOnly={saving}
            className="resize-y font-mono text-sm"
            value={draft}
            onChange={({ target }) => editor.setDraft(target.value)}
          />
          <div className="flex justify-end gap-2">
            <Button
              variant="ghost"
              disabled={saving}
              onClick={() => (dirty ? askToDiscard(true) : editor.endEditing())}
            >
              Cancel
            </Button>
            <Button disabled={!dirty || saving} onClick={editor.save}>
              Save
            </Button>
          </div>
        </div>
      )}
      <DiscardDraftDialog
        open={isDiscardAsked}
        onOpenChange={askToDiscard}
        onConfirm={editor.endEditing}
        onCloseAutoFocus={() => editButtonRef.current?.focus()}
      />
    </Card>
  )
}

export const SkillDocumentSection = (props: Props) => {
  const { skillDocument, toggling } = props.editor
  if (skillDocument.status === "ready") {
    return (
      <SkillDocumentPanel {...props} text={skillDocument.text} isEditBlocked={skillDocument.refreshing || toggling} />
    )
  }
  if (skillDocument.status === "failed") {
    return <FailureNotice onRetry={skillDocument.reload}>Couldn't load this skill's document.</FailureNotice>
  }
  return <CentredSpinner label="Loading the document" />
}
