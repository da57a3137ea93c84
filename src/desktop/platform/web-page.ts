/** A page can reach the main process only through its bridge. */
export const SECURE_WEB_PREFERENCES = Object.freeze({
  nodeIntegration: false,
  nodeIntegrationInSubFrames: false,
  nodeIntegrationInWorker: false,
  contextIsolation: true,
  sandbox: true,
  webSecurity: true,
  allowRunningInsecureContent: false,
} as const satisfies Electron.WebPreferences)

export interface ConsoleMessage {
  readonly level: "debug" | "info" | "warning" | "error"
  readonly message: string
  /** The URL of the script that logged the message. */
  readonly sourceId: string
  readonly lineNumber: number
}

/** A page in a window or view, reduced to the events that the app handles. */
export interface WebPage {
  readonly onConsoleMessage: (listener: (details: ConsoleMessage) => void) => void
  readonly onProcessGone: (listener: (reason: string, exitCode: number | undefined) => void) => void
  /** Called with false once the page has left the user's input unanswered for a while, and with true when it reacts. */
  readonly onResponsiveChange: (listener: (isResponsive: boolean) => void) => void
  /** Denies every window that the page tries to open, and passes its URL to the listener. */
  readonly denyNewWindows: (listener: (url: string) => void) => void
  readonly decideNavigation: (mayProceed: (url: string) => boolean) => void
  readonly reload: () => void
  readonly load: (url: string) => void
  /** Ends the page's process, which works even if the page hangs. */
  readonly endProcess: () => void
}

/** How one kind of page is set up: its bridge, and the rules that apply before it loads anything. */
export interface PageSetup {
  readonly bridgeScript: string
  readonly allowsDeveloperTools: boolean
  readonly watch: (page: WebPage) => void
}

export const webPreferencesOf = ({ allowsDeveloperTools, bridgeScript }: PageSetup): Electron.WebPreferences => ({
  ...SECURE_WEB_PREFERENCES,
  devTools: allowsDeveloperTools,
  preload: bridgeScript,
})

export const toWebPage = (contents: Electron.WebContents): WebPage => ({
  onConsoleMessage: (listener) => void contents.on("console-message", (details) => listener(details)),
  onProcessGone: (listener) =>
    void contents.on("render-process-gone", (_event, { exitCode, reason }) => listener(reason, exitCode)),
  onResponsiveChange: (listener) =>
    void contents.on("unresponsive", () => listener(false)).on("responsive", () => listener(true)),
  denyNewWindows: (listener) =>
    contents.setWindowOpenHandler(({ url }) => {
      listener(url)
      return { action: "deny" }
    }),
  decideNavigation: (mayProceed) =>
    void contents.on("will-navigate", (event) => {
      if (!mayProceed(event.url)) event.preventDefault()
    }),
  // Deferred, because Chromium can't start a navigation while it reports the end of the page's process.
  reload: () => void setImmediate(() => !contents.isDestroyed() && contents.reload()),
  // A page that can't be loaded is reported like one that crashed, or stays as it is.
  load: (url) => void (!contents.isDestroyed() && contents.loadURL(url).catch(() => {})),
  endProcess: () => {
    if (!contents.isDestroyed()) contents.forcefullyCrashRenderer()
  },
})
