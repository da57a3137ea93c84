// Separate from the records, because the route tree validates URLs with these, and every page loads the route tree.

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
