import { Children, type ReactNode, useEffect, useRef } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"

interface WithChildren {
  readonly children: ReactNode
}

interface StatusPageProps {
  readonly heading: ReactNode
  readonly body?: ReactNode
  readonly quietBody?: boolean | undefined
  readonly children?: ReactNode
}

/** The content of a page with a single message. The page that renders it centres it on the screen. */
export const StatusPage = ({ heading, body, quietBody = false, children }: StatusPageProps) => (
  <div className="mx-auto flex w-full max-w-[36rem] flex-col items-center px-6 text-center">
    <OrvoLogo className="size-12" />
    <h1 className="type-greeting mt-6 text-balance">{heading}</h1>
    {body && <p className={cn("type-body mt-3 text-pretty", quietBody && "text-muted-foreground")}>{body}</p>}
    {children && <div className="mt-8 w-full">{children}</div>}
  </div>
)

export const ActionRow = ({ children, className }: WithChildren & { readonly className?: string | undefined }) => (
  <div
    className={cn(
      "mx-auto mt-6 flex w-full max-w-[28rem] justify-center gap-3",
      Children.toArray(children).length > 1 && "*:flex-1",
      className,
    )}
  >
    {children}
  </div>
)

export const FinePrint = ({ children }: WithChildren) => (
  <p className="type-micro mt-4 text-muted-foreground">{children}</p>
)

/** A view that replaces another without a navigation is announced to screen readers only when the focus moves to it. */
export const FocusHeadingOnMount = ({ children }: WithChildren) => {
  const container = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const heading = container.current?.querySelector("h1")
    if (!heading) return
    heading.tabIndex = -1
    heading.focus()
  }, [])
  return (
    <div ref={container} className="contents">
      {children}
    </div>
  )
}
