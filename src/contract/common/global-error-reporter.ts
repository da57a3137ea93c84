const describe = (value: unknown): string => {
  if (value instanceof Error) return `${value.name}: ${value.message}`
  if (typeof value === "string") return value
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    // The value may be circular. The error is still worth reporting.
    return "<undescribable>"
  }
}

interface Options {
  readonly target: {
    addEventListener(type: "error", listener: (event: ErrorEvent) => void): void
    addEventListener(type: "unhandledrejection", listener: (event: PromiseRejectionEvent) => void): void
  }
  readonly report: (tag: string, description: string, location: string) => void
}

/** Reports strings, because the desktop app's log receives only the text of a page's console messages. */
export const installGlobalErrorReporter = ({ target, report }: Options): void => {
  target.addEventListener("error", ({ error, filename, lineno, message }) =>
    report("[uncaught]", describe(error ?? message), filename ? `${filename}:${lineno ?? 0}` : "<unknown>"),
  )
  target.addEventListener("unhandledrejection", ({ reason }) =>
    report("[unhandledrejection]", describe(reason), "<promise>"),
  )
}
