/** No unsaved-changes guard holds a navigation to these: whoever goes there can't save any more. */
export const AUTH_PAGE_PATHS: ReadonlySet<string> = new Set(["/login", "/signup", "/logout"])
