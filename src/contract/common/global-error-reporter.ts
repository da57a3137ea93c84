const describe = (value: unknown): string => {
  if (value instanceof Error) return `${value.name}: ${value.message}`
  if (typeof value === "string") return value
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    // A cycle, say. That something failed is still worth its line.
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

/** Reports as plain texts, because the desktop app's log gets only the text of what a page writes to its console. */
export const installGlobalErrorReporter = ({ target, report }: Options): void => {
  target.addEventListener("error", ({ error, filename, lineno, message }) =>
    report("[uncaught]", describe(error ?? message), filename ? `${filename}:${lineno ?? 0}` : "<unknown>"),
  )
  target.addEventListener("unhandledrejection", ({ reason }) =>
    report("[unhandledrejection]", describe(reason), "<promise>"),
  )
}
