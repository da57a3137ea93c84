import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { useWorkspaceMutations } from "./use-workspace-mutations.ts"

export interface NamedWorkspace {
  readonly id: string
  readonly name: string
}

/** Renames a workspace and shows the outcome in a toast. */
export const useRenameWorkspace = (options?: { readonly onChanged: () => void }) => {
  const { update } = useWorkspaceMutations(options)
  const { showToast } = useGlobalToast()
  return useWrite(({ id, name }: NamedWorkspace) => update(id, { name }), {
    // Sent together, an earlier name could arrive last.
    key: ({ id }) => `workspace-name:${id}`,
    failureToast: "Rename failed",
    onSuccess: () => showToast({ title: "Workspace renamed" }),
  }).run
}
