/**
 * SVG markup and the size of its view box. It is inserted into the page unescaped, so it must come from our own files.
 */
export interface IconRecord {
  readonly width: number
  readonly height: number
  readonly body: string
}

const icons = new Map<string, IconRecord>()

/**
 * Registers an icon under its full name: its collection and its own name, joined by a colon. Nobody calls this by hand:
 * the build adds the call to every file that names an icon (scripts/bundle-icons.ts).
 */
export const addIcon = (name: string, icon: IconRecord): void => void icons.set(name, icon)

export const findIcon = (name: string): IconRecord | undefined => icons.get(name)
