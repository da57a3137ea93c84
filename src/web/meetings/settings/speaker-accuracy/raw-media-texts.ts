import type { RawMediaPlatform, RawMediaSetupRefusal } from "#contract/capture/raw-media.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"

interface PlatformTexts {
  readonly label: string
  readonly description: string
  readonly notInstalled: string
  readonly denied: string
}

const allowControlOf = (app: string): string =>
  `Allow ${PRODUCT_NAME} to control ${app} in System Settings → Privacy & Security → Automation, then try again.`

export const RAW_MEDIA_PLATFORM_TEXTS: Readonly<Record<RawMediaPlatform, PlatformTexts>> = {
  zoom: {
    label: "Zoom",
    description: "Setup will ask for your Mac password and restart Zoom, so run it when you're not in a meeting.",
    notInstalled: "Zoom isn't installed.",
    denied: "Setup was declined. Try again, and approve the request if macOS asks.",
  },
  teams: {
    label: "Microsoft Teams",
    description: "Teams may restart once during setup.",
    notInstalled: "Microsoft Teams isn't installed.",
    denied: allowControlOf("Microsoft Teams"),
  },
  meet: {
    label: "Google Meet",
    description: `Needs Chrome, Arc, Brave, Comet, or Dia as your default browser. Setup turns on the browser's "Allow JavaScript from Apple Events" and may restart it once, with your tabs restored. Set up again if you change your default browser.`,
    notInstalled: "Make Chrome, Arc, Brave, Comet, or Dia your default browser.",
    denied: allowControlOf("your browser"),
  },
}

export const RAW_MEDIA_REFUSAL_TEXTS: Readonly<Record<RawMediaSetupRefusal, string>> = {
  recording_active: "Stop your recording first.",
  meeting_in_progress: "Finish your meeting first.",
  unsupported_platform: "This is only available on macOS.",
  setup_in_progress: "Setup is already running. Finish it first.",
  sdk_unavailable: `${PRODUCT_NAME}'s recorder isn't ready. Try again in a moment.`,
  setup_unanswered: "Setup is still waiting. Finish any macOS prompt, then check back here.",
  not_enabled: "Setup isn't available for this app yet.",
  rejected_request: "Couldn't start setup. Try again.",
}
