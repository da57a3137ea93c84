import type { ReactNode } from "react"
import { cn } from "../styles/cn.ts"
import { FieldNote } from "../fields/field-note.tsx"
import { hasDisplayContent } from "../content/has-display-content.ts"

export const descriptionIdOf = (controlId: string, description: ReactNode): string | undefined =>
  hasDisplayContent(description) ? `${controlId}-description` : undefined

interface ChoiceRowProps {
  readonly controlId: string
  readonly label: ReactNode
  readonly description: ReactNode
  readonly className: string | undefined
  /** The checkbox or radio button. */
  readonly children: ReactNode
}

/** A checkbox or radio button with its label and description, which are dimmed while it or its group is disabled. */
export const ChoiceRow = ({ controlId, label, description, className, children }: ChoiceRowProps) => {
  const descriptionId = descriptionIdOf(controlId, description)
  return (
    <div
      className={cn(
        "relative flex items-start gap-3 has-[>:disabled]:opacity-45 has-[>:disabled]:**:cursor-not-allowed",
        className,
      )}
    >
      {children}
      <div className="flex min-w-0 flex-col gap-1">
        <label htmlFor={controlId} className="-my-0.5 cursor-pointer type-label leading-5 text-foreground">
          {label}
        </label>
        {descriptionId && <FieldNote id={descriptionId}>{description}</FieldNote>}
      </div>
    </div>
  )
}
