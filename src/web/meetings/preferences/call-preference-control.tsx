import { useId } from "react"
import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { displayMeetingTitle } from "../calendar/meeting-title.ts"
import { type ModeChoice, seriesGroupLabel } from "./meeting-mode-change.ts"
import {
  displayedMeetingMode,
  isModeAvailableOn,
  MEETING_MODE_ORDER,
  meetingModeLabel,
  type ModePlatform,
} from "./meeting-modes.ts"
import { type ModeChoiceInput, useModeChoice } from "./use-mode-choice.ts"

const SeriesChangeDialog = dialogOnDemand(async () => (await import("./series-change-dialog.tsx")).SeriesChangeDialog)

const MODE_ICONS: Readonly<Record<PerMeetingMode, string>> = {
  call_participant: "ph:user-circle-plus",
  notetaker: "ph:notepad",
  do_not_record: "ph:prohibit",
}

interface GroupProps {
  /** Absent in the menu of a single meeting, which has one group. */
  readonly label?: string
  readonly platform: ModePlatform
  readonly marked: PerMeetingMode
  readonly onSelect: (mode: PerMeetingMode) => void
  /** Offered while there is a choice to take away. */
  readonly reset: { readonly defaultMode: PerMeetingMode; readonly onSelect: () => void } | null
}

const ModeMenuGroup = ({ label, platform, marked, onSelect, reset }: GroupProps) => {
  const labelId = useId()
  return (
    <DropdownMenuRadioGroup value={marked} aria-labelledby={label && labelId}>
      {label && <DropdownMenuLabel id={labelId}>{label}</DropdownMenuLabel>}
      {MEETING_MODE_ORDER.map((mode) => (
        <DropdownMenuRadioItem
          key={mode}
          value={mode}
          disabled={!isModeAvailableOn(mode, platform)}
          onSelect={runAfterMenuCloses(() => onSelect(mode))}
        >
          {meetingModeLabel(mode, platform)}
        </DropdownMenuRadioItem>
      ))}
      {reset && (
        <DropdownMenuItem onSelect={runAfterMenuCloses(reset.onSelect)}>
          Use my default ({meetingModeLabel(reset.defaultMode, platform)})
        </DropdownMenuItem>
      )}
    </DropdownMenuRadioGroup>
  )
}

export interface CallPreferenceControlProps extends ModeChoiceInput {
  /** For the one row that shows its control all the time. */
  readonly outlined: boolean
}

/** How a meeting will be recorded, and the menu that changes it for the meeting or its series. */
export const CallPreferenceControl = ({ outlined, ...input }: CallPreferenceControlProps) => {
  const { defaultMode, meeting, platform } = input
  const preference = useModeChoice(input)
  const { choose, held, occurrenceOverride, seriesOverride } = preference
  const variant = outlined ? "outline" : "ghost"
  const name = `Call preference for ${displayMeetingTitle(meeting.title)}`

  if (defaultMode === null || !preference.isKnown) {
    return (
      <Button variant={variant} className="px-3 text-muted-foreground" disabled aria-label={name}>
        —
        <Icon icon="ph:caret-down" width={12} />
      </Button>
    )
  }

  const pick = (scope: ModeChoice["scope"]) => (selected: PerMeetingMode) =>
    choose({ scope, selected, resetToDefault: false })
  const resetOf = (scope: ModeChoice["scope"], isOffered: boolean) =>
    isOffered ? { defaultMode, onSelect: () => choose({ scope, selected: defaultMode, resetToDefault: true }) } : null
  const shown = displayedMeetingMode(occurrenceOverride, seriesOverride, defaultMode)
  const label = meetingModeLabel(shown, platform)
  const common = { platform, marked: shown, onSelect: pick("occurrence") }

  return (
    <>
      <DropdownMenu modal={false}>
        <DropdownMenuTrigger asChild aria-label={`${name}: ${label}`}>
          <Button variant={variant} className="px-3 text-muted-foreground">
            <Icon icon={MODE_ICONS[shown]} />
            {label}
            <Icon icon="ph:caret-down" width={12} />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          {meeting.seriesId === null ? (
            <ModeMenuGroup {...common} reset={resetOf("occurrence", occurrenceOverride !== null)} />
          ) : (
            <>
              <ModeMenuGroup {...common} label="This call" reset={null} />
              <DropdownMenuSeparator />
              <ModeMenuGroup
                label={seriesGroupLabel(meeting, input.meetings)}
                platform={platform}
                marked={seriesOverride ?? defaultMode}
                onSelect={pick("series")}
                reset={resetOf("series", occurrenceOverride !== null || seriesOverride !== null)}
              />
            </>
          )}
        </DropdownMenuContent>
      </DropdownMenu>
      <SeriesChangeDialog
        open={preference.isConfirming}
        onOpenChange={preference.dropHeld}
        notice={held?.notice ?? ""}
        onConfirm={preference.confirmHeld}
      />
    </>
  )
}
