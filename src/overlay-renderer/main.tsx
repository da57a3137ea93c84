// Importing the meeting-link grammar runs its self-check.
import "#contract/meeting-link/meeting-key.ts"
import { createRoot } from "react-dom/client"
import { makeBridge } from "./bridge.ts"
import { installGlobalErrorReporter } from "#contract/common/global-error-reporter.ts"
import { OverlayApp } from "./overlay-app.tsx"

// Created first, because the main process sends messages as soon as the page has loaded, before React renders.
const bridge = makeBridge()

const root = document.getElementById("root")
if (root) {
  installGlobalErrorReporter({ target: window, report: (...texts) => console.error(texts.join(" ")) })
  createRoot(root).render(<OverlayApp bridge={bridge} />)
}
