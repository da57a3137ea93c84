import type { CaptureSession } from "#contract/capture/capture-session.ts"

/** What the main process says about this computer's capture. */
export const captureState = (state: CaptureSession["state"], activeBackendSessionId: string | null) => ({
  id: "capture",
  startedAt: new Date(),
  meetingContext: null,
  state,
  activeBackendSessionId,
  serverUnreachable: false,
})
