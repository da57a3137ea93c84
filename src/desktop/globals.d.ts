/** The web app's origin, put in by the build; empty when the build names none. */
declare const __API_BASE_URL__: string
