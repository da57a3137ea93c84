interface GuardedStream {
  readonly on: (event: "error", listener: (error: NodeJS.ErrnoException) => void) => unknown
}

/** The terminal that started the app has closed, or the pipe's reader has. */
const READER_GONE = new Set(["EPIPE", "EIO"])

/** Keeps the app running when nobody reads its output any more. Other stream errors are thrown as usual. */
export const installStdioErrorGuards = (
  streams: ReadonlyArray<GuardedStream>,
  onFirstGuard?: (error: NodeJS.ErrnoException) => void,
): void => {
  let hasTripped = false
  for (const stream of streams) {
    stream.on("error", (error) => {
      if (!READER_GONE.has(error.code ?? "")) throw error
      if (hasTripped) return
      hasTripped = true
      onFirstGuard?.(error)
    })
  }
}
