import type { MouseEvent } from "react"

/** For a button that takes the place of another, or gives way to one: the second click of a double click isn't for it. */
export const onFirstClick =
  (act: () => void) =>
  ({ detail }: MouseEvent): void => {
    if (detail <= 1) act()
  }
