import type { ReactNode } from "react"
import { Card } from "#design-system/layout/card.tsx"
import { cn } from "#design-system/styles/cn.ts"

/** Four fifths of the conversation's column, like a reply, and all of a narrow one. */
export const CARD_WIDTH = "w-full max-w-[max(80%,24rem)]"

interface CardRegionProps {
  readonly label: string | undefined
  readonly className?: string | undefined
  readonly children: ReactNode
}

export const CardRegion = ({ label, className, children }: CardRegionProps) => (
  <Card asChild className={cn(CARD_WIDTH, "flex flex-col gap-3 p-4 wrap-anywhere", className)}>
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
          <dt className="text-muted-foreground">{label}</dt>
          <dd className="whitespace-pre-wrap">{value}</dd>
        </div>
      ))}
    </dl>
  )
