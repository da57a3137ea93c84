import { createContext, type ReactNode, use } from "react"

type DeleteThread = (threadId: string) => void

const DeleteThreadContext = createContext<DeleteThread | null>(null)

export const DeleteThreadProvider = ({
  deleteThread,
  children,
}: {
  readonly deleteThread: DeleteThread
  readonly children: ReactNode
}) => <DeleteThreadContext value={deleteThread}>{children}</DeleteThreadContext>

/** The shell's way of deleting a thread: with a toast that offers to undo it. */
export const useDeleteThread = (): DeleteThread => {
  const deleteThread = use(DeleteThreadContext)
  if (!deleteThread) {
    throw new Error(
      "useDeleteThread must be used within DeleteThreadProvider — the shell provides it above the route outlet",
    )
  }
  return deleteThread
}
