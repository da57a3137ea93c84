export const BREADCRUMB_FILE_NAME = "stdio-guard.log"
export const BREADCRUMB_FILE_MODE = 0o600

export interface BreadcrumbDependencies {
  readonly appendFile: (path: string, text: string, mode: number) => void
  readonly join: (directory: string, fileName: string) => string
  readonly userDataFolder: () => string
  readonly now: () => number
}

/** Records failures of the logging itself, in a separate file. */
export const makeBreadcrumbWriter =
  ({ appendFile, join, now, userDataFolder }: BreadcrumbDependencies) =>
  (message: string): void => {
    try {
      const line = `${new Date(now()).toISOString()} ${message}\n`
      appendFile(join(userDataFolder(), BREADCRUMB_FILE_NAME), line, BREADCRUMB_FILE_MODE)
    } catch {
      // This was the last resort; failing here would turn a lost log line into a crash.
    }
  }
