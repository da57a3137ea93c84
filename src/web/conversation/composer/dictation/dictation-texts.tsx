import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { ToastRequest } from "#design-system/toasts/use-global-toast.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import type { DictationEnd } from "./stream/dictation-stream-session.ts"
import type { DictationLastEnd, DictationStatus } from "./use-dictation.ts"

const OpenPermissionSettingsButton = optionalOnDemand(
  async () =>
    (await import("#web/desktop/permissions/open-permission-settings-button.tsx")).OpenPermissionSettingsButton,
)

const ANNOUNCEMENTS = { starting: "Starting dictation", listening: "Dictating", stopping: "Finishing dictation" }

export const dictationAnnouncement = (status: DictationStatus, lastEnd: DictationLastEnd): string => {
  if (status !== "idle") return ANNOUNCEMENTS[status]
  return lastEnd === "cancelled" ? "Dictation cancelled" : ""
}

const permissionAdvice = () =>
  isDesktopApp()
    ? {
        description: `Allow ${PRODUCT_NAME} to use the microphone in your system's privacy settings.`,
        action: <OpenPermissionSettingsButton permission="microphone" />,
      }
    : { description: "Allow access via the lock icon in your address bar." }

export const dictationFailureToast = ({ failure, transcript }: DictationEnd): ToastRequest | null => {
  const variant = "error"
  if (failure === null) return null
  if (failure === "permission")
    return { variant, title: "Microphone access is required for dictation", ...permissionAdvice() }
  if (transcript === "") return { variant, title: "Dictation is unavailable", description: "Try again in a moment." }
  const description = "Everything heard so far is in your message. Try again in a moment."
  return { variant, title: "Dictation stopped", description }
}
