import { Atom } from "effect/reactivity"
import { type MouseEvent, type ReactNode, type Ref, useId, useRef } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"

export const sidebarSectionsExpandedAtom = Atom.keepAlive(Atom.make({ pinned: true, recents: true }))

interface Props {
  readonly label: string
  readonly expanded: boolean
  readonly onToggle: () => void
  readonly headerRef?: Ref<HTMLButtonElement>
  readonly children: ReactNode
}

export const SidebarSection = ({ label, expanded, onToggle, headerRef, children }: Props) => {
  const bodyId = useId()
  const bodyRef = useRef<HTMLDivElement>(null)
  const toggle = ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    // Not every browser focuses a clicked button, and the focus would be lost with the rows.
    if (bodyRef.current?.contains(document.activeElement)) currentTarget.focus()
    onToggle()
  }
  return (
    <section aria-label={label} className="mt-4.5 px-3">
      <h2 className="mb-0.5 flex">
        <button
          ref={headerRef}
          type="button"
          aria-expanded={expanded}
          aria-controls={bodyId}
          className={cn(
            "flex h-6 items-center gap-1 rounded px-2.5 type-micro text-muted-foreground transition-colors hover:text-foreground",
            FOCUS_RING_INSET,
          )}
          onClick={toggle}
        >
          {label}
          <Icon icon="ph:caret-right" width={12} className={cn("transition-transform", expanded && "rotate-90")} />
        </button>
      </h2>
      <div ref={bodyRef} id={bodyId}>
        {expanded && children}
      </div>
    </section>
  )
}
