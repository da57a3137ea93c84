import { cn } from "#design-system/styles/cn.ts"
import { dateColumnParts, localDayKey } from "../calendar/meeting-times.ts"
import { useRefreshedTypeScale } from "./row-parts.tsx"

export const DateColumn = ({ date }: { readonly date: Date }) => {
  const { day, month, weekday } = dateColumnParts(date)
  return (
    <div className="w-14 shrink-0 border-e border-border-subtle md:w-18">
      <time
        dateTime={localDayKey(date)}
        className={cn(
          "sticky top-0 flex flex-col items-center gap-1 py-3 text-muted-foreground",
          useRefreshedTypeScale() ? "type-label" : "type-compact",
        )}
      >
        {weekday} <span className="type-section text-foreground">{day}</span> {month}
      </time>
    </div>
  )
}
