import { app } from "electron"

/** How the OS passes a link to the app: by an event on macOS, as a launch argument elsewhere. */
export interface ProtocolClient {
  readonly setAsDefaultProtocolClient: (scheme: string) => boolean
  readonly onOpenUrl: (listener: (url: string) => void) => void
  readonly onSecondInstance: (listener: (commandLine: ReadonlyArray<string>) => void) => void
  /** The command line of this launch. */
  readonly launchArguments: ReadonlyArray<string>
}

export const protocolClient: ProtocolClient = {
  setAsDefaultProtocolClient: (scheme) =>
    // An unpackaged app runs in plain Electron. Without the app's folder as its first argument, Electron on Windows
    // would take the link for the app to run.
    process.defaultApp
      ? app.setAsDefaultProtocolClient(scheme, process.execPath, [app.getAppPath()])
      : app.setAsDefaultProtocolClient(scheme),
  onOpenUrl: (listener) =>
    void app.on("open-url", (event, url) => {
      event.preventDefault()
      listener(url)
    }),
  onSecondInstance: (listener) => void app.on("second-instance", (_event, commandLine) => listener(commandLine)),
  launchArguments: process.argv,
}
