import { type ReactNode, use, useEffect, useEffectEvent, useState } from "react"
import { Input } from "#design-system/fields/input.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import type { ArtifactListItem } from "#web/api/artifacts/artifact.ts"
import { RailSectionOpenContext } from "#web/base/layout/right-rail.tsx"
import { sourceDisplayLabel } from "#web/base/source-labels.ts"
import type { ArtifactWrites } from "../artifacts/artifact-dialogs.tsx"
import { ArtifactRow, ListNote, newestFirst } from "./artifact-row.tsx"

/** A row that the screen puts above the artifacts. The search finds it by its label. */
export interface LeadingRow {
  readonly key: string
  readonly label: string
  readonly node: ReactNode
}

interface SearchText {
  readonly value: string
  readonly onChange: (text: string) => void
}

export interface ThreadArtifactsListProps extends ArtifactWrites {
  readonly artifacts: ReadonlyArray<ArtifactListItem>
  readonly threadId: string
  /** By default, whether the rail's section around the list is expanded. */
  readonly open?: boolean | undefined
  readonly loading?: boolean | undefined
  /** For a screen that keeps the search text itself. */
  readonly filter?: SearchText | undefined
  readonly inWorkspace?: boolean | undefined
  readonly leadingRows?: ReadonlyArray<LeadingRow> | undefined
  readonly onSelect: (item: ArtifactListItem) => void
  readonly resolvingArtifactId?: string | null | undefined
}

/** Clears the search while its field is hidden, so that it doesn't filter the list unseen. */
const useSearchText = (given: SearchText | undefined, isVisible: boolean): SearchText => {
  const [own, setOwn] = useState("")
  const search = given ?? { value: own, onChange: setOwn }
  const mustClear = !isVisible && search.value !== ""
  const clear = useEffectEvent(() => search.onChange(""))
  useEffect(() => {
    if (mustClear) clear()
  }, [mustClear])
  return search
}

const ListOfOneThread = (props: ThreadArtifactsListProps) => {
  const { artifacts, inWorkspace, leadingRows = [], loading = false, onDelete, onRename, onSelect } = props
  const isSectionOpen = use(RailSectionOpenContext)
  const hasArtifacts = artifacts.length > 0
  const search = useSearchText(props.filter, (props.open ?? isSectionOpen) && hasArtifacts)
  if (!hasArtifacts && leadingRows.length === 0) {
    return <ListNote loading={loading}>No artifacts yet. The agent adds them here as it works.</ListNote>
  }

  const query = hasArtifacts ? search.value.trim().toLowerCase() : ""
  const matches = (label: string) => label.toLowerCase().includes(query)
  return (
    <div className="flex flex-col gap-2">
      {hasArtifacts && (
        <Input
          type="search"
          aria-label="Search artifacts"
          placeholder="Search artifacts"
          leading={<Icon icon="ph:magnifying-glass" className="text-muted-foreground" />}
          className="px-2.5 type-helper"
          value={search.value}
          onChange={(event) => search.onChange(event.target.value)}
        />
      )}
      <ul className="flex flex-col gap-0.5">
        {leadingRows.map(({ key, label, node }) => matches(label) && <li key={key}>{node}</li>)}
        {newestFirst(artifacts.filter((item) => matches(sourceDisplayLabel(item)))).map((item) => (
          <ArtifactRow
            key={item.id}
            artifact={item}
            scope={inWorkspace ? "thread-in-workspace" : "standalone-thread"}
            isResolving={item.id === props.resolvingArtifactId}
            onOpen={() => onSelect(item)}
            onRename={onRename}
            onDelete={onDelete}
          />
        ))}
      </ul>
    </div>
  )
}

export const ThreadArtifactsList = (props: ThreadArtifactsListProps) => (
  <ListOfOneThread key={props.threadId} {...props} />
)
