/*
 * Puts the automation dialog behind a dynamic import, so importing this doesn't load it.
 */
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"

export const AutomationModal = dialogOnDemand(async () => (await import("./automation-modal.tsx")).AutomationModal)
