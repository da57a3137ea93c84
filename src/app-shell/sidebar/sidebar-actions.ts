import type { ReactNode } from "react"
import type { ThreadActionsMenuProps } from "#web/threads/actions/thread-actions-menu.tsx"

export type SidebarSectionId = "pinned" | "recents"

const LIST_PAGES = ["home", "workspaces", "threads", "artifacts", "automations", "customize"] as const

export type ListPage = (typeof LIST_PAGES)[number]

/**
 * The list page whose entry is highlighted for a path. The page of one thread, for example, highlights none; that of a
 * skill belongs to Customize.
 */
export const listPageOfPath = (path: string): ListPage | null =>
  path.startsWith("/customize/")
    ? "customize"
    : (LIST_PAGES.find((page) => path === `/${page}` || path === `/${page}/`) ?? null)

/** The sidebar's callbacks. Keep their identity stable: a new function renders every row. */
export interface SidebarActions {
  readonly onHome: () => void
  /** An entry without its callback isn't shown. */
  readonly onWorkspacesHeaderClick?: (() => void) | undefined
  readonly onThreadsListClick?: (() => void) | undefined
  readonly onArtifactsListClick?: (() => void) | undefined
  readonly onAutomationsListClick?: (() => void) | undefined
  readonly onCustomizeClick?: (() => void) | undefined
  readonly onThreadSelect: (threadId: string) => void
  readonly onRenameThread: (threadId: string, name: string) => void
  readonly onMoveThread?: ((threadId: string, title: string) => void) | undefined
  readonly onDeleteThread?: ((threadId: string) => void) | undefined
  readonly renderThreadActions?: ((menu: ThreadActionsMenuProps) => ReactNode) | undefined
  readonly onSettings: () => void
  readonly onHelp: () => void
  readonly onLogout: () => void
}
