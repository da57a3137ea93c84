/** The web app's origin, put in by the build. */
declare const __API_BASE_URL__: string
