import { type ComponentProps, type ReactNode, useId } from "react"
import { cn } from "../styles/cn.ts"
import { describedBy, FieldNote } from "./field-note.tsx"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { Input } from "./input.tsx"
import { useTextFieldBehavior } from "./use-text-field-behavior.tsx"

export interface TextFieldProps extends ComponentProps<"input"> {
  readonly label: ReactNode
  /** Keeps the label for assistive technology only. */
  readonly hideLabel?: boolean | undefined
  readonly optional?: boolean | undefined
  readonly helpText?: ReactNode
  /** Takes the place of the help text. */
  readonly error?: ReactNode
}

export const TextField = ({
  label,
  hideLabel = false,
  optional = false,
  helpText,
  error,
  id: givenId,
  className,
  ref,
  onChange,
  ...props
}: TextFieldProps) => {
  const generatedId = useId()
  const id = givenId ?? generatedId
  const showsError = hasDisplayContent(error)
  const showsHelp = !showsError && hasDisplayContent(helpText)
  const { setInputRef, handleChange, leading, trailing } = useTextFieldBehavior({
    isSearch: props.type === "search",
    isEditable: !props.disabled && !props.readOnly,
    ref,
    value: props.value,
    defaultValue: props.defaultValue,
    onChange,
  })

  return (
    <div className={cn("relative flex flex-col gap-1.5", className)}>
      <label htmlFor={id} className={cn("type-label text-foreground", hideLabel && "sr-only")}>
        {label}
        {optional && " (optional)"}
      </label>
      <Input
        {...props}
        ref={setInputRef}
        id={id}
        className={cn(hideLabel && "border-control-border")}
        aria-describedby={describedBy(
          props["aria-describedby"],
          showsError && `${id}-error`,
          showsHelp && `${id}-help`,
        )}
        aria-invalid={showsError || props["aria-invalid"]}
        leading={leading}
        trailing={trailing}
        onChange={handleChange}
      />
      {showsError && (
        <FieldNote isError id={`${id}-error`}>
          {error}
        </FieldNote>
      )}
      {showsHelp && <FieldNote id={`${id}-help`}>{helpText}</FieldNote>}
    </div>
  )
}
