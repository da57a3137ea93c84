/** The version of the package, inserted by the build. */
declare const __APP_VERSION__: string

/** The part of Node's `process` that a sandboxed bridge script has. */
declare const process: {
  readonly argv: ReadonlyArray<string>
  readonly versions: Readonly<Record<string, string | undefined>>
}
