/** A `failureToast` that also logs the error. Without a toast the failure is only logged. */
export const loggedFailure =
  (message: string, toast: string | null = null) =>
  (error: unknown): string | null => {
    console.error(message, error)
    return toast
  }
