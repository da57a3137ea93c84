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

/** What a surface says of its own coming and going. */
export interface SurfaceMotion {
  /** Where it comes from and goes to, in pixels below its place. */
  readonly offset: number
  readonly durationMs: number
}

export interface Surface {
  /** Its key tells whether it changes in place or is another surface. */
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

/** The motion is the style sheet's. Its end is timed, since with reduced motion no transition would report it. */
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
 * Draws surfaces on top of each other, and keeps one that is no longer given until it has played its exit. One that
 * comes back in the meantime turns round. An animation library would do the same, and weigh on this page all day.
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
