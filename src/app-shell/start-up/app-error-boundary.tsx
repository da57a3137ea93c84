import { Component, type ErrorInfo, type ReactNode } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { canReload, isStaleCodeError, reloadAfterStaleCode } from "./stale-code.ts"

interface State {
  readonly failure: { readonly error: unknown } | null
  readonly componentStack: string | null
}

const BLOCK = "mt-3 rounded border bg-card p-4 break-words whitespace-pre-wrap"

const detailsOf = (error: unknown) =>
  error instanceof Error ? `${error.message}\n\n${error.stack ?? ""}` : String(error)

/** The error boundary around the whole app. Its error page only offers to reload. */
export class AppErrorBoundary extends Component<{ readonly children: ReactNode }, State> {
  override state: State = { failure: null, componentStack: null }

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } }
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    if (error instanceof Error && isStaleCodeError(error)) {
      void canReload().then((can) => can && reloadAfterStaleCode())
    }
    this.setState({ componentStack: info.componentStack ?? null })
    console.error("[AppErrorBoundary]", error, info)
  }

  override render() {
    const { failure, componentStack } = this.state
    if (!failure) return this.props.children
    return (
      <main className="mx-auto max-w-[800px] px-6 py-14 font-mono text-sm text-foreground">
        <h1 className="text-xl text-destructive">Application Error</h1>
        <pre className={BLOCK}>{detailsOf(failure.error)}</pre>
        {componentStack && (
          <details className="mt-4 text-muted-foreground">
            <summary className="cursor-pointer">Component Stack</summary>
            <pre className={BLOCK}>{componentStack}</pre>
          </details>
        )}
        <Button className="mt-6" onClick={() => window.location.reload()}>
          Reload
        </Button>
      </main>
    )
  }
}
