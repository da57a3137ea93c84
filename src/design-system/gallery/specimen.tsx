import type { ReactNode } from "react"
import { cn } from "../styles/cn.ts"

interface Titled {
  readonly title: string
  readonly children: ReactNode
}

export const Chapter = ({ title, children }: Titled) => (
  <section className="border-t border-border-subtle pt-6 pb-10">
    <h2 className="mb-6 type-section">{title}</h2>
    <div className="grid grid-cols-1 items-start gap-x-10 gap-y-8 md:grid-cols-2 xl:grid-cols-3">{children}</div>
  </section>
)

export const Column = ({ children }: { readonly children: ReactNode }) => (
  <div className="flex flex-col gap-8">{children}</div>
)

/** One component in its states, under a caption. */
export const Specimen = ({ title, className, children }: Titled & { readonly className?: string }) => (
  <figure aria-label={title}>
    <figcaption className="mb-3 type-micro text-muted-foreground">{title}</figcaption>
    <div className={cn("flex flex-col gap-2", className)}>{children}</div>
  </figure>
)

export const IN_A_ROW = "flex-row flex-wrap items-center"
