// Loading the meeting-link grammar runs its self-check.
import "#contract/meeting-link/meeting-key.ts"
import { createRoot } from "react-dom/client"
import { makeBridge } from "./bridge.ts"
import { installGlobalErrorReporter } from "#contract/common/global-error-reporter.ts"
import { OverlayApp } from "./overlay-app.tsx"

// First of all: the main process pushes as soon as the page has loaded, which is before the first drawing.
const bridge = makeBridge()

const root = document.getElementById("root")
if (root) {
  installGlobalErrorReporter({ target: window, report: (...texts) => console.error(texts.join(" ")) })
  createRoot(root).render(<OverlayApp bridge={bridge} />)
}
