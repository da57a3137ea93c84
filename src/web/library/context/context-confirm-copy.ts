export interface ConfirmCopy {
  readonly title: string
  readonly body: string
  readonly confirmLabel: string
}

export const moveToWorkspaceCopy = (filename: string, workspaceName: string | null): ConfirmCopy => ({
  title: `Add ${filename} to workspace?`,
  body: `This file will move to the workspace and apply to all threads in ${workspaceName ?? "this workspace"}. To remove it later, manage it from the workspace.`,
  confirmLabel: "Add to workspace",
})

export const removeFromThreadCopy = (filename: string): ConfirmCopy => ({
  title: `Remove ${filename} from this thread?`,
  body: "It only applies to this thread.",
  confirmLabel: "Remove",
})

const reachOfRemoval = (threadCount: number | undefined): string => {
  if (threadCount === undefined) return "Removes this context from every thread in this workspace."
  if (threadCount === 0) return "This workspace has no threads yet, so no conversation is affected."
  return `Removes this context from ${threadCount === 1 ? "the 1 thread" : `all ${threadCount} threads`} in this workspace.`
}

export const removeFromWorkspaceCopy = (filename: string, threadCount: number | undefined): ConfirmCopy => ({
  title: `Remove ${filename}?`,
  body: reachOfRemoval(threadCount),
  confirmLabel: "Remove",
})
