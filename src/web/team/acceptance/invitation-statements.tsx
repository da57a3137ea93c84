import type { ReactNode } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card } from "#design-system/layout/card.tsx"

export const ORGANIZATION_ICON = "ph:buildings"
export const VISIBILITY_ICON = "ph:lock-simple"
export const CONTENT_PACKAGE_ICON = "ph:package"

export interface Statement {
  readonly icon: string
  readonly title: string
  readonly subtitle?: string
}

export const InvitationStatementRows = ({ rows }: { readonly rows: ReadonlyArray<Statement> }) => (
  <Card asChild className="divide-y divide-border-subtle px-4 text-start">
    <ul>
      {rows.map(({ icon, subtitle, title }) => (
        <li key={icon} className="flex items-center gap-3 py-3">
          <span className="grid size-8 shrink-0 place-items-center rounded bg-icon-plate">
            <Icon icon={icon} />
          </span>
          <div className="min-w-0 text-pretty">
            <p className="type-button leading-5">{title}</p>
            {subtitle && <p className="type-helper text-muted-foreground">{subtitle}</p>}
          </div>
        </li>
      ))}
    </ul>
  </Card>
)

export const InvitationNotice = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => (
  <div className="mt-4 flex gap-3 px-4 text-start">
    <Icon icon="ph:info" className="mx-2 mt-0.5 text-info" />
    <div className="min-w-0 text-pretty">
      <p className="type-button leading-5">{title}</p>
      <p className="type-helper text-muted-foreground">{children}</p>
    </div>
  </div>
)
