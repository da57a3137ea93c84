import { useId } from "react"
import { TabList } from "#design-system/layout/tabs.tsx"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import { PanelHeader, PanelScrollArea } from "../panel/panel-parts.tsx"
import { LiveAgendaTab } from "./live-agenda-tab.tsx"

const TABS = [{ value: "agenda", label: "Agenda" }]
const PREPARATION = "Meeting preparation"

interface Props {
  readonly agendaState: AgendaState
  readonly onClose: () => void
}

/** The companion of a thread that has no call yet. */
export const AgendaPrepPanel = ({ agendaState, onClose }: Props) => {
  const { agenda } = agendaState
  const idBase = useId()
  return (
    <div className="flex h-full min-h-0 flex-col">
      <PanelHeader title={agenda?.title ?? PREPARATION} closeLabel="Close call companion" onClose={onClose}>
        <p className="type-helper text-muted-foreground">{agenda?.phase === "prep" ? PREPARATION : "Meeting agenda"}</p>
      </PanelHeader>
      <TabList
        label="Call companion panels"
        idBase={idBase}
        items={TABS}
        value="agenda"
        className="shrink-0 px-3"
        onValueChange={() => {}}
      />
      <PanelScrollArea idBase={idBase} value="agenda" focusable={false}>
        <LiveAgendaTab agendaState={agendaState} />
      </PanelScrollArea>
    </div>
  )
}
