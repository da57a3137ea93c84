/** SVG markup and the size of the view box that it is drawn in. It goes into the page as it is: only our own files give it. */
export interface IconRecord {
  readonly width: number
  readonly height: number
  readonly body: string
}

const icons = new Map<string, IconRecord>()

/**
 * Makes an icon known under its full name, a collection and an icon joined by a colon. Nobody calls this by hand: the
 * build adds the call to every file that names an icon (scripts/bundle-icons.ts).
 */
export const addIcon = (name: string, icon: IconRecord): void => void icons.set(name, icon)

export const findIcon = (name: string): IconRecord | undefined => icons.get(name)
