import { Effect } from "effect"
import { shell } from "electron"
import { ShellError } from "#contract/shell/desktop-errors.ts"
import { errorText } from "../common/log-lines.ts"

/** Opens a URL with the OS's handler for its scheme, unchecked, so only the external-link policy may use this. */
export interface SystemBrowser {
  readonly open: (url: string) => Effect.Effect<void, ShellError>
}

export const systemBrowser: SystemBrowser = {
  open: (url) =>
    Effect.tryPromise({
      try: () => shell.openExternal(url),
      catch: (error) => new ShellError({ message: errorText(error) }),
    }),
}
