import { cn } from "#design-system/styles/cn.ts"

/** Takes its room also when read, so that rows line up. The row says "Unread" in words itself. */
export const UnreadDot = ({ unread, className }: { readonly unread: boolean; readonly className?: string }) => (
  <span
    aria-hidden
    data-state={unread ? "unread" : "read"}
    className={cn("size-2 shrink-0 rounded-full", unread && "bg-primary", className)}
  />
)
