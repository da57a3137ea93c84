import type { ReactNode } from "react"
import { PageColumn } from "#design-system/layout/page-column.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"

export interface Subject {
  /** An icon's name. */
  readonly icon: string
  /** What the screen is for. */
  readonly purpose: string
}

/** Stands in the place of content that this version doesn't have, and says what belongs there. */
export const NotAvailable = ({ icon, purpose, children }: Subject & { readonly children?: ReactNode }) => (
  <EmptyState icon={icon} title="Not available in this version" description={purpose} className="m-auto">
    {children}
  </EmptyState>
)

interface TitledSubject extends Subject {
  readonly title: string
}

/** A screen inside the frame. */
export const PlainPage = ({ title, ...subject }: TitledSubject) => (
  <PageColumn>
    <h1 className="type-greeting">{title}</h1>
    <div className="mt-8 flex min-h-56 rounded border border-border-subtle">
      <NotAvailable {...subject} />
    </div>
  </PageColumn>
)
