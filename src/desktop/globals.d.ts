/** What a deployment compiles into the main process. An absent or empty setting means its fallback. */
interface DesktopBuildSettings {
  readonly apiBaseUrl?: string
  readonly productDomain?: string
  readonly makerDomain?: string
  readonly supportEmail?: string
  readonly recallApiUrl?: string
  readonly updateUrl?: string
  readonly minimumUpdateVersion?: string
  readonly auth0Domain?: string
  readonly auth0ClientId?: string
  readonly auth0Audience?: string
  readonly bundleId?: string
  readonly recordingSdkVersion?: string
  readonly recallSdkManifest?: ReadonlyArray<{ readonly file: string; readonly sha256: string }> | null
}

declare const __DESKTOP_BUILD_SETTINGS__: DesktopBuildSettings
