import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"

export const TRY_AGAIN = "Please try again."

export const useContextFailureToast = (refetch: () => void) => {
  const { showToast } = useGlobalToast()
  const { run } = useWrite(({ write }: { readonly write: Promise<unknown>; readonly title: string }) => write, {
    reread: refetch,
    failureToast: (error, { title }) => {
      console.error(title, error)
      return { title, description: TRY_AGAIN }
    },
  })
  return {
    report: (title: string, description = TRY_AGAIN): void => showToast({ variant: "error", title, description }),
    /** Refetches the list when the write succeeds, and reports its failure under this title. */
    settle: (write: Promise<unknown>, title: string): void => void run({ write, title }),
  }
}
