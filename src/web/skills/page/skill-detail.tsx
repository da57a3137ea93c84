import { useId, useState } from "react"
import { TabList, TabPanel } from "#design-system/layout/tabs.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { useSkillAdding } from "../data/use-skill-adding.ts"
import { DeleteSkillDialog } from "../dialogs/delete-skill-dialog.tsx"
import { DiscardDraftDialog } from "../dialogs/discard-draft-dialog.tsx"
import { MakePrivateDialog } from "../dialogs/make-private-dialog.tsx"
import { RenameSkillDialog } from "../dialogs/rename-skill-dialog.tsx"
import { canManageSkill, skillOnOff } from "../skill-permissions.ts"
import { type DocumentViewMode, SkillDocumentSection } from "./skill-document-section.tsx"
import { SkillHeader } from "./skill-header.tsx"
import { SkillOnOffSwitch } from "./skill-on-off-switch.tsx"
import { SkillOptionsMenu } from "./skill-options-menu.tsx"
import { SkillOverview } from "./skill-overview.tsx"
import { useSkillEditor } from "./use-skill-editor.ts"

const TABS = [
  { value: "overview", label: "Overview" },
  { value: "contents", label: "Contents" },
] as const

type DialogName = "rename" | "delete" | "makePrivate"

export interface SkillNavigation {
  readonly onBack: () => void
  readonly onTry: (id: string) => void
  readonly onOpenSkill: (id: string) => void
}

export const SkillDetail = ({
  skill,
  onBack,
  onTry,
  onOpenSkill,
}: SkillNavigation & { readonly skill: ManagedSkill }) => {
  const editor = useSkillEditor(skill, onBack)
  const adding = useSkillAdding(onOpenSkill)
  const tabsId = useId()
  const [tab, setTab] = useState<(typeof TABS)[number]["value"]>(editor.editing ? "contents" : "overview")
  const [viewMode, setViewMode] = useState<DocumentViewMode>("rendered")
  const [openDialog, setOpenDialog] = useState<DialogName | null>(null)
  const dialog = (name: DialogName) => ({
    open: openDialog === name,
    onOpenChange: (open: boolean) => setOpenDialog(open ? name : null),
  })
  const onOff = skillOnOff(skill)
  const { skillDocument } = editor

  return (
    <>
      <SkillHeader skill={skill}>
        {onOff && <SkillOnOffSwitch onOff={onOff} editor={editor} />}
        <SkillOptionsMenu
          skill={skill}
          editor={editor}
          adding={adding}
          onTry={() => onTry(skill.id)}
          onRename={() => setOpenDialog("rename")}
          onDelete={() => setOpenDialog("delete")}
        />
      </SkillHeader>
      <TabList label="Skill" idBase={tabsId} items={TABS} value={tab} onValueChange={setTab} className="my-6" />
      <TabPanel idBase={tabsId} value={tab} focusable={tab === "overview" || skillDocument.status === "loading"}>
        {tab === "overview" ? (
          <SkillOverview skill={skill} editor={editor} onMakePrivate={() => setOpenDialog("makePrivate")} />
        ) : (
          <SkillDocumentSection
            editor={editor}
            canEdit={canManageSkill(skill)}
            viewMode={viewMode}
            onViewModeChange={setViewMode}
          />
        )}
      </TabPanel>

      <RenameSkillDialog {...dialog("rename")} currentName={skill.name} onRename={editor.rename} />
      <MakePrivateDialog {...dialog("makePrivate")} skill={skill} onConfirm={() => editor.setShared(false)} />
      <DeleteSkillDialog {...dialog("delete")} skillName={skill.name} scope={skill.scope} onConfirm={editor.remove} />
      {editor.leaving && <DiscardDraftDialog {...editor.leaving} open isSaving={editor.saving} />}
    </>
  )
}
