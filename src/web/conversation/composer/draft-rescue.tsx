import { RegistryContext } from "@effect/atom-react"
import { useRouter } from "@tanstack/react-router"
import { use, useEffect, useEffectEvent, useState } from "react"
import { ToastAction } from "#design-system/toasts/toast.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { NEW_THREAD_PATH } from "#web/base/app-paths.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { makeMessageDelivery } from "../engine/message-delivery.ts"
import { keepUnsent, moveKeptDraft, registerOpenComposer, returnToComposer } from "./kept-draft.ts"

/** For a page whose thread or workspace was deleted: moves what the user had written there to a new thread. */
export const DraftRescue = () => {
  const registry = use(RegistryContext)
  const router = useRouter()
  // The URL changes before this page is gone, and the next page's draft must stay there.
  const [path] = useState(router.state.location.pathname)
  const { showToast } = useGlobalToast()

  const tell = useEffectEvent(() => {
    const open = () => logRejection(router.navigate({ to: NEW_THREAD_PATH }))
    showToast({
      title: "What you wrote is kept",
      description: "It's waiting in a new thread.",
      action: (
        <ToastAction altText="Open the new thread" onClick={open}>
          Open
        </ToastAction>
      ),
    })
  })
  useEffect(() => {
    if (moveKeptDraft(registry, path, NEW_THREAD_PATH)) tell()
    // A message that was on its way comes back later.
    const unregister = registerOpenComposer(path, (draft) => {
      keepUnsent(registry, NEW_THREAD_PATH, draft)
      tell()
    })
    const threadId = path.slice(path.lastIndexOf("/") + 1)
    makeMessageDelivery(registry, threadId, (sent) => returnToComposer(registry, path, sent)).returnKept()
    return unregister
  }, [registry, path])
  return null
}
