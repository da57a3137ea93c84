import type { ReactNode } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { InitialsAvatar } from "#design-system/content/initials-avatar.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { FocusHeadingOnMount } from "#web/account/status-page.tsx"

/** Light in both themes, as the ground under it is dark in both. */
const NameLabel = ({ children }: { readonly children: ReactNode }) => (
  <span
    aria-hidden
    className="absolute bottom-2 left-2 max-w-[calc(100%-1rem)] truncate rounded bg-platform-label-overlay px-2 py-0.5 type-micro text-[#f4f0f4]"
  >
    {children}
  </span>
)

interface Props {
  readonly title: string
  readonly userName: string
  /** What Orvo says, from its tile. */
  readonly children: ReactNode
}

/** Looks like the window of a video meeting, with Orvo and the user in it. */
export const MeetingWindow = ({ children, title, userName }: Props) => (
  <section aria-label="Practice call guide" className="flex min-h-0 flex-col bg-platform-window p-3 pt-0">
    <div className="relative flex h-10 shrink-0 items-center gap-2 px-1">
      <span className="size-3 rounded-full bg-platform-control-close" />
      <span className="size-3 rounded-full bg-platform-control-minimize" />
      <span className="size-3 rounded-full bg-platform-control-maximize" />
      <FocusHeadingOnMount>
        <h1 className="absolute inset-x-20 truncate text-center type-micro text-muted-foreground">{title}</h1>
      </FocusHeadingOnMount>
    </div>
    <div className="relative flex min-h-0 flex-1 flex-col rounded-large border border-platform-tile-border bg-platform-tile">
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto px-6 pt-8 pb-16 lg:px-12 lg:pb-36">
        {/* As tall as its longest text, so that the lines don't move when the next one comes. */}
        <div className="my-auto min-h-72 w-full max-w-[480px] self-center">
          <OrvoLogo className="mb-6 -ml-1 size-10" />
          {children}
        </div>
      </div>
      <NameLabel>{PRODUCT_NAME}</NameLabel>
      <div
        aria-hidden
        className="absolute right-3 bottom-3 hidden h-28 w-44 place-items-center pb-5 rounded border border-platform-tile-border bg-platform-window lg:grid"
      >
        <InitialsAvatar name={userName} className="size-12 type-title" />
        <NameLabel>{userName}</NameLabel>
      </div>
    </div>
  </section>
)
