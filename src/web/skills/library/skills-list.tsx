import { useState } from "react"
import { CREATE_SKILL_ID, type ManagedSkill } from "#web/api/skills/skill.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { useHistoryState } from "#web/base/layout/use-history-state.ts"
import { useFreshManagedSkills } from "../data/skill-queries.ts"
import { useSkillAdding } from "../data/use-skill-adding.ts"
import { CreateSkillDialog } from "../dialogs/create-skill-dialog.tsx"
import { DeleteSkillDialog } from "../dialogs/delete-skill-dialog.tsx"
import { MakePrivateDialog } from "../dialogs/make-private-dialog.tsx"
import { createdByOptions, type SkillFilter } from "./group-skills.ts"
import { SkillGroups } from "./skill-groups.tsx"
import { SkillRowMenu } from "./skill-row-menu.tsx"
import { SkillRow } from "./skill-row.tsx"
import { AddSkillMenu, CreatedByFilter, SkillSearchField } from "./skills-toolbar.tsx"
import { useSkillRowActions } from "./use-skill-row-actions.ts"

/** Loaded on demand, because it needs the zip and YAML libraries. */
const UploadSkillDialog = dialogOnDemand(
  async () => (await import("../import/upload-skill-dialog.tsx")).UploadSkillDialog,
)

type DialogName = "create" | "upload" | "delete" | "makePrivate"

interface Props {
  readonly onOpenSkill: (id: string) => void
  /** Starts a new thread that carries the skill. */
  readonly onTry: (id: string) => void
  /** Replaces the navigation on plain clicks on rows. */
  readonly onRowOpen?: (id: string) => void
}

export const SkillsList = ({ onOpenSkill, onTry, onRowOpen }: Props) => {
  const list = useFreshManagedSkills()
  const adding = useSkillAdding(onOpenSkill)
  const actions = useSkillRowActions()
  const [search, setSearch] = useHistoryState("search of skills", "")
  const [filter, setFilter] = useHistoryState<SkillFilter>("filter of skills", "all")
  const [openDialog, setOpenDialog] = useState<DialogName | null>(null)
  // Kept after its dialog has closed, because the name is still visible during the fade-out.
  const [target, setTarget] = useState<ManagedSkill | null>(null)

  const dialog = (name: DialogName) => ({
    open: openDialog === name,
    onOpenChange: (open: boolean) => setOpenDialog(open ? name : null),
  })
  const askAbout = (skill: ManagedSkill, name: DialogName) => () => {
    setTarget(skill)
    setOpenDialog(name)
  }

  // oxlint-disable-next-line react/purity -- ages are as of this render, and each read of the list brings another
  const now = Date.now()
  const renderRow = (skill: ManagedSkill) => (
    <SkillRow
      key={skill.id}
      skill={skill}
      now={now}
      onOpen={onRowOpen}
      menu={
        skill.kind === "org" && (
          <SkillRowMenu
            skill={skill}
            adding={adding}
            onMakePrivate={askAbout(skill, "makePrivate")}
            onDelete={askAbout(skill, "delete")}
          />
        )
      }
    />
  )
  const canCreateWithAssistant = list.skills.some(({ id, kind }) => kind === "system" && id === CREATE_SKILL_ID)

  return (
    <div className="flex flex-col gap-6">
      <div>
        <h2 className="type-section">Skills</h2>
        <div className="mt-4 flex flex-wrap items-center gap-2">
          <SkillSearchField value={search} onChange={setSearch} />
          <CreatedByFilter options={createdByOptions(list.skills)} value={filter} onChange={setFilter} />
          {list.status === "ready" && (
            <AddSkillMenu
              onCreate={() => setOpenDialog("create")}
              onCreateWithAssistant={canCreateWithAssistant ? () => onTry(CREATE_SKILL_ID) : null}
              onUpload={() => setOpenDialog("upload")}
            />
          )}
        </div>
      </div>
      <SkillGroups list={list} filter={filter} search={search} renderRow={renderRow} />

      <CreateSkillDialog {...dialog("create")} onCreate={adding.create} />
      <UploadSkillDialog {...dialog("upload")} adding={adding} />
      {target && (
        <>
          <DeleteSkillDialog
            {...dialog("delete")}
            skillName={target.name}
            scope={target.scope}
            onConfirm={() => actions.remove(target)}
          />
          <MakePrivateDialog {...dialog("makePrivate")} skill={target} onConfirm={() => actions.makePrivate(target)} />
        </>
      )}
    </div>
  )
}
