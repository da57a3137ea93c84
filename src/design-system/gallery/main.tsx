import { StrictMode } from "react"
import { createRoot } from "react-dom/client"
import { ToastProvider } from "../toasts/toast-provider.tsx"
import { TooltipProvider } from "../menus/tooltip-provider.tsx"
import { Gallery } from "./gallery.tsx"
import { SCENES } from "./scenes.tsx"

const query = new URLSearchParams(location.search)
const theme = query.get("theme") === "light" ? "light" : "dark"
const scene = Object.entries(SCENES).find(([name]) => name === query.get("scene"))?.[1]

document.documentElement.classList.toggle("dark", theme === "dark")
// A scene is inert: its open dialog would otherwise take the focus from the page around it.
document.documentElement.inert = scene !== undefined

createRoot(document.getElementById("root")!).render(
  <StrictMode>
    <TooltipProvider>
      <ToastProvider>{scene ?? <Gallery theme={theme} />}</ToastProvider>
    </TooltipProvider>
  </StrictMode>,
)
