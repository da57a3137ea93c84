/**
 * Shown by the ready notice when a recording held back the restart.
 */
export const UPDATE_RECORDING_BLOCKED_TEXT =
  "Orvo is recording a meeting right now, so it didn't restart. Finish the call, then install the update."
