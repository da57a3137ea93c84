import { Effect } from "effect"
import type { MessageBoxRequest } from "../../platform/dialogs.ts"
import type { WindowManager } from "../windows/window-manager.ts"

const OFFER: MessageBoxRequest = {
  type: "info",
  message: "Move Orvo to the Applications folder?",
  detail: "Orvo can't update itself in the folder from which it was opened. It restarts after the move.",
  buttons: ["Move and Restart", "Cancel"],
  defaultId: 0,
  cancelId: 1,
}

const FAILURE: MessageBoxRequest = {
  type: "error",
  message: "Orvo couldn't be moved",
  detail: "Quit Orvo, and drag it to the Applications folder in the Finder.",
  buttons: ["OK"],
  defaultId: 0,
  cancelId: 0,
}

export interface MoveOfferDependencies {
  readonly windowManager: Pick<WindowManager, "showMessageBox">
  /** Restarts the app from there. Throws if it can't be copied. */
  readonly moveToApplicationsFolder: () => void
  readonly isRecordingActive: () => boolean
}

/** For an app that was opened from its disk image, which is read-only, so that no update can be installed. */
export const offerMove = ({ isRecordingActive, moveToApplicationsFolder, windowManager }: MoveOfferDependencies) =>
  Effect.gen(function* () {
    const pressed = yield* windowManager.showMessageBox(OFFER)
    if (pressed === OFFER.cancelId || isRecordingActive()) return // A call may have begun meanwhile.
    yield* Effect.try({ try: moveToApplicationsFolder, catch: String }).pipe(
      Effect.tapError((error) => Effect.logError("The app couldn't be moved to the Applications folder", error)),
      Effect.catch(() => windowManager.showMessageBox(FAILURE)),
    )
  }).pipe(Effect.catch((error) => Effect.logError("The offer to move the app couldn't be shown", error)))
