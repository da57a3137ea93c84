/** What the main process says about this computer's capture. */
export const captureState = (state: "capturing" | "paused" | "stopped", activeBackendSessionId: string | null) => ({
  id: "capture",
  startedAt: new Date(),
  meetingContext: null,
  state,
  activeBackendSessionId,
  serverUnreachable: false,
})
