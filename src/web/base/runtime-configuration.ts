declare global {
  interface Window {
    /** Set by `env-config.js`, which the deployment writes and the page loads before anything else. */
    readonly _appEnv?: Readonly<Record<string, string | undefined>>
  }
}

const read = (key: string): string => window._appEnv?.[key] ?? ""

/** The backend's origin. Empty in a browser: there the page and the backend share one. */
export const API_BASE_URL = read("API_BASE_URL")
