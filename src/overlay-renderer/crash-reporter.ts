const describeValue = (value: unknown): string => {
  if (value instanceof Error) return `${value.name}: ${value.message}`
  if (typeof value === "string") return value
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    // A cycle, say. That something failed is still worth its line.
    return "<undescribable>"
  }
}

/** Reports as plain texts: the main process, which copies the page's errors into its log, can't read objects. */
export const installRendererCrashReporter = (options: {
  readonly target: Pick<Window, "addEventListener">
  readonly report: (label: string, detail: string, source: string) => void
}): void => {
  const { report, target } = options
  target.addEventListener("error", ({ error, filename, lineno, message }) =>
    report("[uncaught]", describeValue(error ?? message), filename ? `${filename}:${lineno ?? 0}` : "<unknown>"),
  )
  target.addEventListener("unhandledrejection", ({ reason }) =>
    report("[unhandledrejection]", describeValue(reason), "<promise>"),
  )
}
