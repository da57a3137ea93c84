import { app } from "electron"

/** The ways in which the OS hands the app a link: an event on macOS, an argument of a launch elsewhere. */
export interface ProtocolClient {
  readonly setAsDefaultProtocolClient: (scheme: string) => boolean
  readonly onOpenUrl: (listener: (url: string) => void) => void
  readonly onSecondInstance: (listener: (commandLine: ReadonlyArray<string>) => void) => void
  /** The command line of this launch. */
  readonly launchArguments: ReadonlyArray<string>
}

export const protocolClient: ProtocolClient = {
  setAsDefaultProtocolClient: (scheme) =>
    // Unpackaged, the program is the bare shell: without our folder Windows would have it take the link for an app.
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
