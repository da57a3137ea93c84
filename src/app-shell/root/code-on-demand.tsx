import { useBlocker, useRouter } from "@tanstack/react-router"
import { type ComponentType, useEffect, useEffectEvent, useState } from "react"
import { type ToastRequest, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"

/**
 * Screens and dialogs bring their code with them. A file that can't be fetched is taken for a stale one and answered
 * with a reload, and without a network that swaps the app for the browser's error page: so it isn't asked for then.
 */
const canFetchCode = (): boolean => navigator.onLine || isDesktopApp()

const NOT_FETCHED: ToastRequest = {
  variant: "error",
  title: "Couldn't open this",
  description: "Check your connection and try again.",
}

/** Keeps the user on the screen that works while the next one can't be fetched. */
export const useOfflineNavigationGuard = (): void => {
  const { routesById } = useRouter()
  const { showToast } = useGlobalToast()
  useBlocker({
    enableBeforeUnload: false,
    shouldBlockFn: ({ next }) => {
      if (canFetchCode()) return false
      // The router takes `preload` away once a screen's code has come.
      const isMissing = routesById[next.routeId]?.options.component?.preload !== undefined
      if (isMissing) showToast(NOT_FETCHED)
      return isMissing
    },
  })
}

interface DialogProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
}

/** A dialog that is fetched when it first opens, so that the first screen doesn't carry it. */
export const dialogOnDemand = <Props extends DialogProps>(load: () => Promise<ComponentType<Props>>) => {
  let fetched: { readonly Dialog: ComponentType<Props> } | null = null

  const fetchDialog = async () => {
    if (!canFetchCode()) throw new Error("The network is down")
    return (fetched = { Dialog: await load() })
  }

  return function DialogOnDemand(props: Props) {
    const [code, setCode] = useState(fetched)
    const { showToast } = useGlobalToast()
    const giveUp = useEffectEvent(() => {
      showToast(NOT_FETCHED)
      props.onOpenChange(false)
    })
    const isNeeded = props.open && code === null
    useEffect(() => {
      if (isNeeded) fetchDialog().then(setCode, () => giveUp())
    }, [isNeeded])
    return code && <code.Dialog {...props} />
  }
}
