import {
  createContext,
  type ReactElement,
  type ReactNode,
  use,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useReducer,
  useState,
} from "react"

/** How a surface enters and exits. */
export interface SurfaceMotion {
  /** How far below its place it enters from and exits to, in pixels. */
  readonly offset: number
  readonly durationMs: number
}

export interface Surface {
  /** An element with the same key updates the surface in place; one with another key is another surface. */
  readonly element: ReactElement
  readonly motion: SurfaceMotion
}

const Leaving = createContext(false)

export const useIsLeaving = (): boolean => use(Leaving)

interface EnterAndExitProps extends SurfaceMotion {
  readonly isLeaving: boolean
  readonly onGone: () => void
  readonly children: ReactNode
}

/** CSS animates the surface. A timer detects the end, because with reduced motion there is no `transitionend` event. */
const EnterAndExit = ({ children, durationMs, isLeaving, offset, onGone }: EnterAndExitProps) => {
  const finish = useEffectEvent(onGone)
  useEffect(() => {
    if (!isLeaving) return
    const timer = setTimeout(() => finish(), durationMs)
    return () => clearTimeout(timer)
  }, [isLeaving, durationMs])

  const style = { "--offset": `${offset}px`, transitionDuration: `${durationMs}ms` }
  return (
    <div
      inert={isLeaving}
      style={style}
      className="absolute inset-x-0 top-0 transition-[opacity,translate] ease-out inert:translate-y-(--offset) inert:opacity-0 starting:translate-y-(--offset) starting:opacity-0"
    >
      <Leaving value={isLeaving}>{children}</Leaving>
    </div>
  )
}

/**
 * Renders surfaces on top of each other. A surface that is removed stays until its exit animation has ended; if it
 * returns before that, the animation reverses. An animation library would be too heavy for this page, which stays open
 * all day.
 */
export const Presence = ({ surfaces }: { readonly surfaces: ReadonlyArray<Surface> }) => {
  const [drawn] = useState(() => new Map<string | null, Surface>())
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const wanted = new Map(surfaces.map((surface) => [surface.element.key, surface]))

  useLayoutEffect(() => wanted.forEach((surface, key) => drawn.set(key, surface)))

  return [...new Map([...drawn, ...wanted])].map(([key, { element, motion }]) => (
    <EnterAndExit
      key={key}
      {...motion}
      isLeaving={!wanted.has(key)}
      onGone={() => {
        drawn.delete(key)
        redraw()
      }}
    >
      {element}
    </EnterAndExit>
  ))
}
