import { Fragment, useState } from "react"
import { AttachmentChip } from "../content/attachment-chip.tsx"
import { Badge } from "../status/badge.tsx"
import { Button } from "../controls/button.tsx"
import { Checkbox, CheckboxFieldContext } from "../controls/checkbox.tsx"
import { Icon } from "../icons/icon.tsx"
import { InitialsAvatar } from "../content/initials-avatar.tsx"
import { Link } from "../controls/link.tsx"
import { LiveBadge } from "../status/live-badge.tsx"
import { LiveDot } from "../status/live-dot.tsx"
import { CurrentBadge, RadioDot } from "../controls/picker-marks.tsx"
import { RadioGroup, RadioGroupItem } from "../controls/radio-group.tsx"
import { SegmentedControl } from "../controls/segmented-control.tsx"
import { Spinner } from "../status/spinner.tsx"
import { Switch } from "../controls/switch.tsx"
import { TextField } from "../fields/text-field.tsx"
import { Textarea } from "../fields/textarea.tsx"
import { RecordingModeField } from "./menus.tsx"
import { Chapter, Column, IN_A_ROW, Specimen } from "./specimen.tsx"

const BUTTONS = [
  ["default", "Save"],
  ["outline", "Cancel"],
  ["secondary", "Later"],
  ["destructive", "Delete"],
  ["ghost", "Skip"],
  ["active", "Sources"],
  ["link", "Open"],
] as const

const Buttons = () => (
  <Column>
    <Specimen title="Buttons: rest, hover, keyboard focus, disabled" className="grid grid-cols-4">
      {BUTTONS.map(([variant, label]) => (
        <Fragment key={variant}>
          <Button variant={variant}>{label}</Button>
          <Button variant={variant} data-show="hover">
            {label}
          </Button>
          <Button variant={variant} data-show="focus">
            {label}
          </Button>
          <Button variant={variant} disabled>
            {label}
          </Button>
        </Fragment>
      ))}
    </Specimen>
    <Specimen title="Sizes" className={IN_A_ROW}>
      <Button variant="outline" size="lg">
        Large
      </Button>
      <Button variant="outline">
        <Icon icon="ph:plus" />
        New
      </Button>
      <Button variant="outline" size="sm">
        Small
      </Button>
      <Button variant="outline" size="icon" aria-label="Add">
        <Icon icon="ph:plus" />
      </Button>
      <Button variant="ghost" size="icon-sm" aria-label="More">
        <Icon icon="ph:dots-three" />
      </Button>
    </Specimen>
    <Specimen title="Links: inside, outside, hover" className={`${IN_A_ROW} gap-x-5 type-helper`}>
      <Link href="#root">Your calendar</Link>
      <Link href="https://example.com/">Help centre</Link>
      <Link href="https://example.com/" data-show="hover">
        Privacy Policy
      </Link>
    </Specimen>
    <Specimen title="Badges" className={IN_A_ROW}>
      <Badge variant="success">Connected</Badge>
      <Badge variant="warning">Reconnect</Badge>
      <Badge variant="informational">Read-only</Badge>
      <Badge variant="outline">Notetaker on</Badge>
      <Badge variant="destructive">Failed</Badge>
      <Badge>New</Badge>
      <CurrentBadge />
    </Specimen>
    <Specimen title="Live, in progress" className={`${IN_A_ROW} gap-5`}>
      <span className="ml-0.75 flex items-center gap-2 type-compact-button">
        <LiveDot />
        Live
      </span>
      <LiveBadge>Live meeting</LiveBadge>
      <span className="flex items-center gap-2 type-helper text-muted-foreground">
        <Spinner size="sm" className="text-status-in-progress" />
        Running
      </span>
      <Spinner label="Loading" />
      <Spinner size="lg" label="Loading application" />
    </Specimen>
  </Column>
)

const Attachments = () => {
  const [isAttached, setAttached] = useState(true)
  const remove = () => setAttached(false)
  return (
    <Specimen title="Attachments" className={IN_A_ROW}>
      {isAttached && <AttachmentChip label="Renewal terms.pdf" icon="ph:file-pdf" onRemove={remove} />}
      <AttachmentChip label="Pilot notes.md" status="uploading" note="40%" />
      <AttachmentChip label="Demo.mov" status="error" note="Too large" />
      <AttachmentChip label="Q1 pipeline" icon="ph:folder" disabled onRemove={remove} />
    </Specimen>
  )
}

const Fields = () => (
  <Column>
    <Specimen title="Fields">
      <TextField type="search" label="Search threads" hideLabel placeholder="Search threads…" />
      <TextField type="search" label="Search companies" hideLabel defaultValue="pellowby" />
      <TextField
        label="Website"
        hideLabel
        defaultValue="yourcompany"
        error="Enter your company's website, like yourcompany.com."
      />
    </Specimen>
    <Specimen title="Labelled fields" className="gap-4">
      <TextField
        label="Job title"
        optional
        placeholder="Account executive"
        helpText="Orvo fits its advice to your role."
      />
      <TextField label="Email" disabled defaultValue="mara@halvorn.example" />
      <RecordingModeField />
      <Textarea aria-label="Instructions" rows={2} placeholder="What should Orvo do after each call?" />
    </Specimen>
    <Attachments />
  </Column>
)

const INVALID_FIELD = { invalid: true }

const VIEWS = [
  { value: "preview", label: "Preview", icon: "ph:eye" },
  { value: "source", label: "Source", icon: "ph:code" },
]

const Segments = () => {
  const [view, setView] = useState("preview")
  return (
    <Specimen title="Segments: with labels, icons only" className={IN_A_ROW}>
      <SegmentedControl label="View" options={VIEWS} value={view} onValueChange={setView} />
      <SegmentedControl label="View, by icon" options={VIEWS} value={view} onValueChange={setView} iconOnly />
    </Specimen>
  )
}

const Choices = () => (
  <Column>
    <Specimen title="Switches: off, on, keyboard focus, disabled" className={`${IN_A_ROW} gap-5`}>
      <Switch aria-label="Off" />
      <Switch aria-label="On" defaultChecked />
      <Switch aria-label="Focused" defaultChecked data-show="focus" />
      <Switch aria-label="Disabled" defaultChecked disabled />
    </Specimen>
    <Segments />
    <Specimen title="Checkboxes" className="gap-3">
      <Checkbox label="Send me the summary" description="By email, a few minutes after the call." defaultChecked />
      <Checkbox label="Include internal meetings" />
      <CheckboxFieldContext value={INVALID_FIELD}>
        <Checkbox label="I accept the terms" />
      </CheckboxFieldContext>
      <Checkbox label="Post to the team's channel" disabled />
    </Specimen>
    <Specimen title="Radio groups" className="gap-6">
      <RadioGroup
        label="Default recording mode"
        description="Unless you choose another for a call."
        defaultValue="notetaker"
      >
        <RadioGroupItem value="notetaker" label="Notetaker" description="Nobody joins the call." />
        <RadioGroupItem value="participant" label="Call participant" />
        <RadioGroupItem value="video" label="With video" disabled />
      </RadioGroup>
      <RadioGroup label="Role" error="Choose a role.">
        <RadioGroupItem value="member" label="Member" />
        <RadioGroupItem value="admin" label="Admin" />
      </RadioGroup>
    </Specimen>
    <Specimen title="Initials, and the dots of a picker" className={`${IN_A_ROW} gap-3`}>
      <InitialsAvatar name="Mara Quill" />
      <InitialsAvatar email="tomas_berg@vessim.example" size="sm" />
      <InitialsAvatar size="sm" className="mr-4" />
      <RadioDot selected />
      <RadioDot selected={false} />
    </Specimen>
  </Column>
)

export const Controls = () => (
  <Chapter title="Controls">
    <Buttons />
    <Fields />
    <Choices />
  </Chapter>
)
