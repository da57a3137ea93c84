import * as Primitive from "radix-ui/checkbox"
import { type ComponentProps, createContext, type ReactNode, use, useId } from "react"
import { ChoiceRow, descriptionIdOf } from "./choice-row.tsx"
import { cn } from "../styles/cn.ts"
import { describedBy } from "../fields/field-note.tsx"
import { Icon } from "../icons/icon.tsx"
import { FOCUS_RING } from "../styles/shared-classes.ts"

/** Provided by the form field around one or more checkboxes: whether it is invalid, and the id of its error text. */
export const CheckboxFieldContext = createContext<{
  readonly invalid: boolean
  readonly errorId?: string | undefined
} | null>(null)

export interface CheckboxProps extends Omit<ComponentProps<typeof Primitive.Root>, "onCheckedChange" | "children"> {
  readonly label: ReactNode
  readonly description?: ReactNode
  readonly onCheckedChange?: ((checked: boolean) => void) | undefined
}

export const Checkbox = ({ label, description, id: givenId, className, onCheckedChange, ...props }: CheckboxProps) => {
  const generatedId = useId()
  const id = givenId ?? generatedId
  const field = use(CheckboxFieldContext)
  return (
    <ChoiceRow controlId={id} label={label} description={description} className={className}>
      <Primitive.Root
        {...props}
        id={id}
        aria-invalid={field?.invalid || props["aria-invalid"]}
        aria-describedby={describedBy(
          props["aria-describedby"],
          descriptionIdOf(id, description),
          field?.invalid && field.errorId,
        )}
        className={cn(
          "flex size-4 shrink-0 items-center justify-center rounded-[4px] border border-control-border bg-transparent transition-colors",
          "disabled:cursor-not-allowed aria-checked:border-primary aria-checked:bg-primary aria-invalid:border-destructive",
          FOCUS_RING,
        )}
        onCheckedChange={(checked) => onCheckedChange?.(checked === true)}
      >
        <Primitive.Indicator>
          <Icon icon="ph:check" width={14} className="text-primary-foreground" />
        </Primitive.Indicator>
      </Primitive.Root>
    </ChoiceRow>
  )
}
Checkbox.displayName = "Checkbox"
