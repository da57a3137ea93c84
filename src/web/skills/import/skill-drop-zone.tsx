import { useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { SKILL_FILE_TYPES } from "./read-skill-file.ts"

interface Props {
  readonly reading: boolean
  readonly onFile: (file: File) => void
}

export const SkillDropZone = ({ reading, onFile }: Props) => {
  const chooser = useRef<HTMLInputElement>(null)
  // Counted, because the drag enters a child before it leaves the zone itself.
  const [dragDepth, setDragDepth] = useState(0)
  const takeFirst = (files: FileList | null) => {
    if (files?.[0]) onFile(files[0])
  }
  return (
    <div
      className={cn(
        "relative flex flex-col items-center gap-3 rounded border border-dashed px-6 py-10 text-center transition-colors",
        dragDepth > 0 ? "border-primary bg-secondary-hover" : "border-border-strong",
      )}
      onDragEnter={() => setDragDepth((depth) => depth + 1)}
      onDragLeave={() => setDragDepth((depth) => Math.max(depth - 1, 0))}
      onDrop={({ dataTransfer }) => {
        setDragDepth(0)
        takeFirst(dataTransfer.files)
      }}
    >
      <Icon icon="ph:upload-simple" width={24} className="text-muted-foreground" />
      <p className="max-w-xs type-helper text-balance">
        Drop a .md file, or a .zip or .skill archive containing SKILL.md
      </p>
      <Button variant="secondary" disabled={reading} onClick={() => chooser.current?.click()}>
        Choose a file
      </Button>
      <input
        ref={chooser}
        type="file"
        hidden
        aria-label="Skill file"
        accept={SKILL_FILE_TYPES}
        onChange={({ target }) => {
          takeFirst(target.files)
          target.value = "" // Or the same file, corrected, couldn't be chosen again.
        }}
      />
      <output className="absolute bottom-2.5 type-helper text-muted-foreground">{reading && "Reading…"}</output>
    </div>
  )
}
