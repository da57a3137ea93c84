/** The operating systems that the local desktop can simulate. */
export type Platform = "darwin" | "win32" | "linux"

export type Permission = "microphone" | "screen" | "accessibility"
export type PermissionStatus = "not-determined" | "granted" | "denied" | "restricted"
type Answers = Readonly<Partial<Record<Permission, PermissionStatus>>>

/** A user of the simulated computer, who has their own permissions. */
export interface ComputerUser {
  readonly name: string
  readonly email: string
  readonly hasGrantedAll: boolean
}

/** The parts of the app's bundle and signature that affect macOS permissions. */
export interface MacBundle {
  readonly entitlements: ReadonlyArray<string>
  readonly microphoneUsage: string
}

/** The permissions that the operating system stores. */
export interface PrivacyRecord {
  readonly user: string
  readonly answers: Readonly<Record<string, Answers>>
}

interface PrivacyPrompt {
  readonly permission: Permission
  readonly title: string
  readonly detail: string
  readonly buttons: ReadonlyArray<string>
}

export interface PrivacyDeps {
  readonly platform: Platform
  readonly appName: string
  /** If null, the app is treated as unsigned and needs no entitlements. */
  readonly bundle: MacBundle | null
  readonly users: Readonly<Record<string, ComputerUser>>
  readonly record: PrivacyRecord
  /** Resolves with the index of the button that was pressed. */
  readonly prompt: (prompt: PrivacyPrompt) => Promise<number>
  readonly openSettings: (permission: Permission) => void
  readonly restartApp: () => void
  readonly onChange: (record: PrivacyRecord) => void
}

const ASKED_FOR: Readonly<Record<Platform, ReadonlyArray<Permission>>> = {
  darwin: ["microphone", "screen", "accessibility"],
  win32: ["microphone"],
  linux: [],
}

const MICROPHONE_ENTITLEMENT = "com.apple.security.device.audio-input"

/** Simulates the operating system's permissions for the app, with their prompts. */
export const makePrivacy = (deps: PrivacyDeps) => {
  const { appName, bundle, platform } = deps
  const permissions = ASKED_FOR[platform]
  const lacksEntitlement = platform === "darwin" && bundle?.entitlements.includes(MICROPHONE_ENTITLEMENT) === false
  let { record } = deps
  let microphonePrompt: Promise<void> | undefined

  /** The status that the system settings show. On Windows it is never undetermined, because there is no prompt. */
  const answerTo = (permission: Permission): PermissionStatus => {
    const given = record.answers[record.user]?.[permission]
    if (given) return given
    if (!permissions.includes(permission) || deps.users[record.user]?.hasGrantedAll) return "granted"
    return platform === "darwin" ? "not-determined" : "denied"
  }

  /** On macOS, a permission to record the screen takes effect only after a restart of the app. */
  let screenNeedsRestart = false

  /** The status that the app gets. */
  const statusOf = (permission: Permission): PermissionStatus => {
    if (permission === "microphone" && lacksEntitlement) return "denied"
    return permission === "screen" && screenNeedsRestart ? "denied" : answerTo(permission)
  }

  const answer = (permission: Permission, status: PermissionStatus) => {
    const before = record.answers[record.user]
    record = { ...record, answers: { ...record.answers, [record.user]: { ...before, [permission]: status } } }
    deps.onChange(record)
  }

  const offerRestart = async () => {
    const button = await deps.prompt({
      permission: "screen",
      title: `“${appName}” can't record the screen and audio until it is restarted.`,
      detail: "You can quit and reopen it now, or do so yourself later.",
      buttons: ["Quit & Reopen", "Later"],
    })
    if (button === 0) deps.restartApp()
  }

  /** For screen and accessibility, whose prompts can't grant access: they add the app to the settings, turned off. */
  const sendToSettings = async (permission: Permission, title: string) => {
    if (answerTo(permission) === "not-determined") answer(permission, "denied")
    const detail = "Grant access in System Settings, under Privacy & Security."
    const button = await deps.prompt({ permission, title, detail, buttons: ["Open System Settings", "Deny"] })
    if (button === 0) deps.openSettings(permission)
  }

  const promptForMicrophone = async () => {
    const button = await deps.prompt({
      permission: "microphone",
      title: `“${appName}” would like to access the microphone.`,
      detail: bundle?.microphoneUsage ?? "",
      buttons: ["Allow", "Don't Allow"],
    })
    microphonePrompt = undefined
    answer("microphone", button === 0 ? "granted" : "denied")
  }

  return {
    statusOf,

    /** Prompts only if the user hasn't decided yet, and waits for the answer. */
    askForMicrophone: async (): Promise<boolean> => {
      if (platform === "darwin" && statusOf("microphone") === "not-determined") {
        await (microphonePrompt ??= promptForMicrophone())
      }
      return statusOf("microphone") === "granted"
    },

    /** Prompts only the first time, and doesn't wait for the answer. */
    askForScreen: (): boolean => {
      if (statusOf("screen") === "not-determined") {
        void sendToSettings("screen", `“${appName}” would like to record this computer's screen and audio.`)
      }
      return statusOf("screen") === "granted"
    },

    /** Prompts every time, and doesn't wait for the answer. */
    askForAccessibility: (): boolean => {
      if (statusOf("accessibility") === "granted") return true
      void sendToSettings(
        "accessibility",
        `“${appName}” would like to control this computer with accessibility features.`,
      )
      return false
    },

    /** Changes a permission in the system settings. The app isn't notified. */
    set: (permission: Permission, status: PermissionStatus): void => {
      if (!permissions.includes(permission)) throw new Error(`There is no ${permission} permission on ${platform}.`)
      if (status === answerTo(permission)) return
      if (permission === "screen") screenNeedsRestart = status === "granted"
      answer(permission, status)
      if (permission === "screen" && screenNeedsRestart) void offerRestart()
    },

    /** Applies another user's permissions. Returns whether the user has changed. */
    switchUser: (user: string): boolean => {
      if (user === record.user || !Object.hasOwn(deps.users, user)) return false
      screenNeedsRestart = false
      record = { ...record, user }
      deps.onChange(record)
      return true
    },

    describe: () => ({
      user: deps.users[record.user]?.name ?? null,
      email: deps.users[record.user]?.email ?? null,
      permissions: permissions.map((permission) => ({
        permission,
        status: answerTo(permission),
        needsRestart: permission === "screen" && screenNeedsRestart,
      })),
    }),
  }
}
