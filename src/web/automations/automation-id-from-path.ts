import { Option } from "effect"

const decodeSegment = Option.liftThrowable(decodeURIComponent)

/** The automation that a path shows: its own page, or one of its runs. */
export const automationIdFromPath = (path: string): string | undefined => {
  const segment = /^\/automations\/([^/]+)(?:\/runs\/[^/]+)?$/.exec(path)?.[1]
  return segment && Option.getOrUndefined(decodeSegment(segment))
}
