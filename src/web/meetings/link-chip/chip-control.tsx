import type { RecordingMode } from "#contract/capture/recording-mode.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { CHIP_ACTION_LABELS, type ChipAction, type ChipModel } from "./chip-model.ts"

interface Props<Model = ChipModel> {
  readonly model: Model
  readonly isInFlight: boolean
  readonly onAction: (action: ChipAction) => unknown
  readonly onChangeSetting: (mode: RecordingMode) => unknown
}

const SplitButton = ({ model, isInFlight, onAction }: Props<Extract<ChipModel, { kind: "actions" }>>) => (
  <div className="flex">
    <Button
      variant="outline"
      className="rounded-e-none px-3 focus-visible:z-1"
      disabled={isInFlight}
      onClick={() => onAction(model.main)}
    >
      <Icon icon="ph:video-camera" />
      {CHIP_ACTION_LABELS[model.main]}
    </Button>
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" aria-label="More join options" className="w-8 rounded-s-none border-s-0 px-0">
          <Icon icon="ph:caret-down" width={12} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {[model.main, ...model.menu].map((action) => (
          <DropdownMenuItem key={action} disabled={isInFlight} onSelect={() => onAction(action)}>
            {CHIP_ACTION_LABELS[action]}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  </div>
)

const DontRecord = ({ onChangeSetting }: Props) => (
  <div className="flex flex-wrap items-center justify-end gap-x-3 gap-y-1.5">
    <span className="type-helper text-balance">This meeting is set to Don't record</span>
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" size="sm">
          Change setting
          <Icon icon="ph:caret-down" width={12} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => onChangeSetting("notetaker")}>Notetaker</DropdownMenuItem>
        <DropdownMenuItem onSelect={() => onChangeSetting("call_participant")}>Call Participant</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  </div>
)

export const ChipControl = (props: Props) => {
  const { model } = props
  switch (model.kind) {
    case "unavailable":
      return null
    case "checking":
      return (
        <Button variant="outline" className="px-3" disabled aria-busy>
          <Icon icon="ph:video-camera" />
          Checking…
        </Button>
      )
    case "already_on_call":
      return <Badge variant="success">{model.text}</Badge>
    case "dont_record":
      return <DontRecord {...props} />
    case "actions":
      return <SplitButton {...props} model={model} />
  }
}
