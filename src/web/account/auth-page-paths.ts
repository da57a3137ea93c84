/** Guards for unsaved changes let navigations to these paths pass, because nothing can be saved after a sign-out. */
export const AUTH_PAGE_PATHS: ReadonlySet<string> = new Set(["/login", "/signup", "/logout"])
