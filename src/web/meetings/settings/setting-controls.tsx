import { type ReactNode, useId } from "react"
import { RadioGroup, RadioGroupItem } from "#design-system/controls/radio-group.tsx"
import { Switch } from "#design-system/controls/switch.tsx"
import { describedBy, FieldNote } from "#design-system/fields/field-note.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { cn } from "#design-system/styles/cn.ts"

/** One setting of a pane, under a hairline. */
export const SETTING_CLASSES = "border-t border-border-subtle py-4"

export const SettingTitle = ({
  isBeta,
  id,
  children,
}: {
  readonly isBeta?: boolean | undefined
  readonly id?: string
  readonly children: string
}) => (
  <div className="flex items-center gap-2">
    <h3 id={id} className="type-button">
      {children}
    </h3>
    {isBeta && (
      <Badge variant="secondary" className="-my-1">
        Beta
      </Badge>
    )}
  </div>
)

interface SwitchSettingProps {
  readonly title: string
  readonly description: string
  /** The switch's accessible name, where it isn't the title. */
  readonly name?: string
  readonly isBeta?: boolean
  readonly checked: boolean
  readonly disabled: boolean
  readonly onChange: (checked: boolean) => unknown
  /** The id of a further description. */
  readonly noteId?: string | undefined
  readonly className?: string
}

export const SwitchSetting = (props: SwitchSettingProps) => {
  const { title, description, name = title, className = SETTING_CLASSES } = props
  const descriptionId = useId()
  return (
    <div className={cn("flex items-center gap-4 md:gap-8", className)}>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <SettingTitle isBeta={props.isBeta}>{title}</SettingTitle>
        <FieldNote id={descriptionId} className="text-pretty">
          {description}
        </FieldNote>
      </div>
      <Switch
        aria-label={name}
        aria-describedby={describedBy(descriptionId, props.noteId)}
        checked={props.checked}
        disabled={props.disabled}
        onCheckedChange={props.onChange}
      />
    </div>
  )
}

export interface SettingOption<Value> {
  readonly value: Value
  readonly label: string
  readonly description: ReactNode
}

interface ChoiceSettingProps<Value> {
  readonly label: string
  readonly isLabelHidden?: boolean
  readonly description?: string
  readonly name?: string
  readonly options: ReadonlyArray<SettingOption<Value>>
  readonly value: Value | null
  readonly disabled: boolean
  /** Not called for the option that is already chosen. */
  readonly onChange: (value: Value) => unknown
  readonly className?: string
}

/** The label covers its card, under the radio button and any link. */
const OPTION_CARD_CLASSES =
  "rounded border p-4 text-pretty transition-colors has-aria-checked:border-control-border has-aria-checked:bg-secondary-hover has-[>button:enabled]:hover:bg-secondary-hover [&_:is(a,button)]:relative [&_:is(a,button)]:z-1 [&_label]:after:absolute [&_label]:after:inset-0"

export const ChoiceSetting = <Value extends string>({
  label,
  isLabelHidden,
  options,
  value,
  onChange,
  className,
  ...group
}: ChoiceSettingProps<Value>) => (
  <RadioGroup
    {...group}
    className={cn("@container", isLabelHidden && "gap-0", className)}
    label={<span className={isLabelHidden ? "sr-only" : "type-button"}>{label}</span>}
    value={value ?? ""}
    onValueChange={(chosen) => onChange(chosen as Value)}
  >
    <div className="grid gap-3 @lg:grid-cols-2">
      {options.map((option) => (
        <RadioGroupItem key={option.value} {...option} className={OPTION_CARD_CLASSES} />
      ))}
    </div>
  </RadioGroup>
)
