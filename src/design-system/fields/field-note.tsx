import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

/** The line under a field or a choice: its help, or what is wrong with it. */
export const FieldNote = ({
  isError = false,
  className,
  ...props
}: ComponentProps<"p"> & { readonly isError?: boolean }) => (
  <p
    role={isError ? "alert" : undefined}
    className={cn("type-helper text-pretty", isError ? "text-destructive" : "text-muted-foreground", className)}
    {...props}
  />
)

/** The value of `aria-describedby` for those of the notes that are shown. */
export const describedBy = (...ids: ReadonlyArray<string | false | undefined>): string | undefined =>
  ids.filter(Boolean).join(" ") || undefined
