/*
 * Gives the sections of the detail panel a common heading and layout, with the heading as the
 * section's accessible name, and one shared text for empty lists.
 */
import { type ReactNode, useId } from "react"

export const DetailSection = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId} className="flex flex-col items-start gap-2 type-helper wrap-anywhere">
      <h2 id={headingId} className="type-label text-muted-foreground">
        {title}
      </h2>
      {children}
    </section>
  )
}

export const NoneYet = () => <p className="text-muted-foreground">None yet</p>
