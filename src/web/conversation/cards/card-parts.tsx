import type { ReactNode } from "react"
import { Card } from "#design-system/layout/card.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"

/** Four fifths of the conversation's column, like a reply, and all of a narrow one. */
export const CARD_WIDTH = "w-full max-w-[max(80%,24rem)]"

export const TEXT_BUTTON = cn(
  "rounded py-0.5 text-start type-helper underline underline-offset-2 transition-colors",
  "disabled:pointer-events-none disabled:opacity-45",
  FOCUS_RING,
)

interface CardRegionProps {
  readonly label: string | undefined
  readonly className?: string | undefined
  readonly children: ReactNode
}

/** Left-aligned, so that a right-to-left text in it stays beside its icon or label. */
export const CardRegion = ({ label, className, children }: CardRegionProps) => (
  <Card asChild className={cn(CARD_WIDTH, "flex flex-col gap-3 p-4 text-left wrap-anywhere", className)}>
    <section aria-label={label}>{children}</section>
  </Card>
)

export interface Field {
  readonly label: string
  readonly value: ReactNode
}

/** Labels beside their values, or above them where the card is narrow. */
export const FieldList = ({ fields }: { readonly fields: ReadonlyArray<Field> }) =>
  fields.length > 0 && (
    <dl className="@container flex flex-col gap-2 type-helper">
      {fields.map(({ label, value }, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- labels may repeat, and the list never changes
        <div key={index} className="grid gap-x-3 @sm:grid-cols-[6.5rem_minmax(0,1fr)]">
          <dt dir="auto" className="text-muted-foreground">
            {label}
          </dt>
          <dd dir="auto" className="whitespace-pre-wrap">
            {value}
          </dd>
        </div>
      ))}
    </dl>
  )
