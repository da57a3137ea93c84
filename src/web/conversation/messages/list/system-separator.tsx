import { localTimeFormatter } from "#web/base/local-time-formatter.ts"

const formatTime = localTimeFormatter("en-US", { month: "short", day: "numeric", hour: "numeric", minute: "2-digit" })

interface SystemSeparatorProps {
  readonly content: string
  readonly createdAt: string | undefined
}

/** Something that happened in the thread, such as the start of a call. */
export const SystemSeparator = ({ content, createdAt }: SystemSeparatorProps) => {
  const time = Date.parse(createdAt ?? "")
  const text = Number.isNaN(time) ? content : `${content} · ${formatTime(time)}`
  return (
    <div
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an hr element can't hold text
      role="separator"
      aria-label={text}
      className="flex items-center gap-3 py-1 type-micro wrap-anywhere text-muted-foreground select-none"
    >
      {text}
      <span className="h-px min-w-6 flex-1 bg-border" />
    </div>
  )
}
