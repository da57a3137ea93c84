const MOVING_KEYS = new Set(["Tab", "ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight"])

/** Tells the style sheets whether the user last moved by keyboard or by pointer. Returns the function that stops it. */
export const trackInputModality = (target: Window, root: HTMLElement): (() => void) => {
  const onPointerDown = () => root.setAttribute("data-input-modality", "pointer")
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (MOVING_KEYS.has(key)) root.setAttribute("data-input-modality", "keyboard")
  }
  onPointerDown()
  target.addEventListener("keydown", onKeyDown, true)
  target.addEventListener("pointerdown", onPointerDown, true)
  return () => {
    target.removeEventListener("keydown", onKeyDown, true)
    target.removeEventListener("pointerdown", onPointerDown, true)
  }
}
