/**
 * The toast window is larger than its card and lets clicks through, but still receives pointer moves. This reports when
 * the pointer is over the card, so that the window accepts clicks only there.
 */
export const installInputTransparency = (options: {
  readonly target: Pick<Window, "addEventListener" | "removeEventListener">
  readonly elementAt: (x: number, y: number) => Element | null
  readonly setIgnore: (ignore: boolean) => void
}): (() => void) => {
  const { elementAt, setIgnore, target } = options
  let sent: boolean | undefined

  const onPointerMove = ({ clientX, clientY }: PointerEvent) => {
    const ignore = !elementAt(clientX, clientY)?.closest("[data-toast-card]")
    if (ignore === sent) return
    sent = ignore
    setIgnore(ignore)
  }

  target.addEventListener("pointermove", onPointerMove)
  return () => {
    target.removeEventListener("pointermove", onPointerMove)
    if (sent === false) setIgnore(true)
  }
}
