// Apart from the records: the route tree checks addresses against these, and every page loads the route tree.

export const LIBRARY_DISPLAY_TYPES = [
  "agenda",
  "transcript",
  "summary",
  "pdf",
  "markdown",
  "code",
  "html",
  "document",
] as const

export const LIBRARY_TABS = ["all", "yours", "shared_with_you"] as const
