import * as Primitive from "radix-ui/radio-group"
import { type ComponentProps, type ReactNode, useId } from "react"
import { ChoiceRow, descriptionIdOf } from "./choice-row.tsx"
import { cn } from "../styles/cn.ts"
import { describedBy, FieldNote } from "../fields/field-note.tsx"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { FOCUS_RING } from "../styles/shared-classes.ts"
import { useGroupFocusAfterDisabled } from "./use-focus-after-disabled.ts"

export interface RadioGroupProps extends ComponentProps<typeof Primitive.Root> {
  readonly label: ReactNode
  readonly description?: ReactNode
  readonly error?: ReactNode
}

export const RadioGroup = ({ label, description, error, id: givenId, className, ...props }: RadioGroupProps) => {
  const focusProps = useGroupFocusAfterDisabled(props.disabled)
  const generatedId = useId()
  const id = givenId ?? generatedId
  const descriptionId = descriptionIdOf(id, description)
  const errorId = hasDisplayContent(error) ? `${id}-error` : undefined
  return (
    <div className={cn("flex flex-col gap-3", className)} {...focusProps}>
      <div className="flex flex-col gap-1">
        <span id={`${id}-label`} className="type-label text-foreground">
          {label}
        </span>
        {descriptionId && <FieldNote id={descriptionId}>{description}</FieldNote>}
      </div>
      <Primitive.Root
        {...props}
        id={id}
        aria-labelledby={`${id}-label`}
        aria-describedby={describedBy(props["aria-describedby"], descriptionId, errorId)}
        aria-invalid={errorId ? true : undefined}
        className="group/radios flex flex-col gap-2"
      />
      {errorId && (
        <FieldNote isError id={errorId}>
          {error}
        </FieldNote>
      )}
    </div>
  )
}
RadioGroup.displayName = "RadioGroup"

export interface RadioGroupItemProps extends Omit<ComponentProps<typeof Primitive.Item>, "children"> {
  readonly label: ReactNode
  readonly description?: ReactNode
}

export const RadioGroupItem = ({ label, description, id: givenId, className, ...props }: RadioGroupItemProps) => {
  const generatedId = useId()
  const id = givenId ?? generatedId
  return (
    <ChoiceRow controlId={id} label={label} description={description} className={className}>
      <Primitive.Item
        {...props}
        id={id}
        aria-describedby={describedBy(props["aria-describedby"], descriptionIdOf(id, description))}
        className={cn(
          "flex size-4 shrink-0 items-center justify-center rounded-full border border-control-border transition-colors",
          "group-aria-invalid/radios:border-destructive! disabled:cursor-not-allowed aria-checked:border-primary",
          FOCUS_RING,
        )}
      >
        <Primitive.Indicator className="size-2 rounded-full bg-primary" />
      </Primitive.Item>
    </ChoiceRow>
  )
}
RadioGroupItem.displayName = "RadioGroupItem"
