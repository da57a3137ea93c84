import type { ReactNode } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"

export const ConnectorTile = ({ icon }: { readonly icon: string }) => (
  <span className="grid size-10 shrink-0 place-items-center rounded bg-icon-plate">
    <Icon icon={icon} width={22} className="max-h-6" />
  </span>
)

interface StatusNoteProps {
  readonly icon: string
  readonly tone: string
  readonly action?: ReactNode
  readonly children: ReactNode
}

/** Something about a connection that needs the user's attention, and has not failed. */
export const StatusNote = ({ icon, tone, action, children }: StatusNoteProps) => (
  <output className="flex flex-wrap items-center justify-end gap-3 rounded bg-secondary-hover p-3">
    <span className="flex min-w-0 flex-1 basis-64 gap-3 type-helper text-pretty">
      <Icon icon={icon} className={cn("mt-0.5", tone)} />
      <span>{children}</span>
    </span>
    {action}
  </output>
)
