/*
 * Reduces the update view and the two managed install flags to one status for the forced upgrade
 * screen, and gives the text for it. Kinds whose text is null show no line above the button.
 */
import type { UpdateView } from "./update-phase.ts"

const STATUS_TEXTS = {
  idle: null,
  "in-flight": null,
  recording: "A recording is in progress, so the update can't install right now. Try again after the call.",
  "no-update": "No update is available from the in-app path right now. Use the download link below.",
  "could-not-install": "The update couldn't be installed in-app. Use the download link below.",
  "check-failed": "The update couldn't be checked for or downloaded. Try again, or use the download link below.",
}

export type UpdateRequiredStatus =
  | { readonly kind: keyof typeof STATUS_TEXTS }
  | { readonly kind: "staged-ready"; readonly version: string }

export const updateRequiredStatus = (
  view: UpdateView,
  managedInstalling: boolean,
  managedInstallBlocked: boolean,
): UpdateRequiredStatus => {
  // A refusal is set while managedInstalling is still true, so it is tested first to show the
  // recording text at once. Both flags come before the view, which may still say available at that
  // moment.
  if (managedInstallBlocked) return { kind: "recording" }
  if (managedInstalling) return { kind: "in-flight" }
  switch (view.kind) {
    case "progress":
      return { kind: "in-flight" }
    case "upToDate":
      return { kind: "no-update" }
    case "ready":
      return { kind: "staged-ready", version: view.version }
    case "failed":
      return { kind: "could-not-install" }
    case "checkFailed":
      return { kind: "check-failed" }
    default:
      // Covers none, available and permissionBlocked.
      return { kind: "idle" }
  }
}

export const updateRequiredStatusText = (status: UpdateRequiredStatus): string | null =>
  status.kind === "staged-ready"
    ? `Orvo ${status.version} is downloaded. Install now finishes the update.`
    : STATUS_TEXTS[status.kind]
