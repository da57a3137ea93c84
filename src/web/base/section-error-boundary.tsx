import { Component, type ErrorInfo, type ReactNode } from "react"

interface Props {
  readonly children: ReactNode
  readonly sectionName?: string | undefined
  readonly fallback?: ReactNode
}

/** Wraps an optional section, so that an error in it doesn't take down the rest of the page. */
export class SectionErrorBoundary extends Component<Props, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    const { sectionName } = this.props
    console.error(sectionName ? `[SectionErrorBoundary: ${sectionName}]` : "[SectionErrorBoundary]", error, info)
  }

  override render() {
    const { children, fallback, sectionName } = this.props
    if (!this.state.hasFailed) return children
    if (fallback !== undefined) return fallback
    return (
      <p className="type-helper text-muted-foreground">
        {sectionName || "This section"} could not be loaded. Please try refreshing the page.
      </p>
    )
  }
}
