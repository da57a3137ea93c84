/** The operating systems that this desktop can play. */
export type Platform = "darwin" | "win32" | "linux"

export type Permission = "microphone" | "screen" | "accessibility"
export type PermissionStatus = "not-determined" | "granted" | "denied" | "restricted"
type Answers = Readonly<Partial<Record<Permission, PermissionStatus>>>

/** Somebody who has a computer of their own here. */
export interface ComputerUser {
  readonly name: string
  readonly hasGrantedAll: boolean
}

/** What macOS reads from the app's bundle and signature. */
export interface MacBundle {
  readonly entitlements: ReadonlyArray<string>
  readonly microphoneUsage: string
}

/** What the operating system keeps over restarts. */
export interface PrivacyRecord {
  readonly user: string
  readonly answers: Readonly<Record<string, Answers>>
}

export interface PrivacyPrompt {
  readonly permission: Permission
  readonly title: string
  readonly detail: string
  readonly buttons: ReadonlyArray<string>
}

export interface PrivacyDeps {
  readonly platform: Platform
  readonly appName: string
  /** Without one, the app is treated as unsigned, which needs no entitlement. */
  readonly bundle: MacBundle | null
  readonly users: Readonly<Record<string, ComputerUser>>
  readonly record: PrivacyRecord
  /** Answers with the index of the button that was pressed. */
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

/** The operating system's permissions for the app: who has allowed what, and the prompts that ask. */
export const makePrivacy = (deps: PrivacyDeps) => {
  const { appName, bundle, platform } = deps
  const permissions = ASKED_FOR[platform]
  const lacksEntitlement = platform === "darwin" && bundle?.entitlements.includes(MICROPHONE_ENTITLEMENT) === false
  let { record } = deps
  let microphonePrompt: Promise<void> | undefined

  /** As the settings show it. Windows never asks: its switch is on or off. */
  const answerTo = (permission: Permission): PermissionStatus => {
    const given = record.answers[record.user]?.[permission]
    if (given) return given
    if (!permissions.includes(permission) || deps.users[record.user]?.hasGrantedAll) return "granted"
    return platform === "darwin" ? "not-determined" : "denied"
  }

  /** macOS lets a process record the screen only if that was allowed when the process started. */
  let screenNeedsRestart = false

  /** As the app sees it. */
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

  /** These two can't be granted in their prompt: it only lists the app in the settings, switched off. */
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

    /** Prompts only while there is no answer. */
    askForMicrophone: async (): Promise<boolean> => {
      if (platform === "darwin" && statusOf("microphone") === "not-determined") {
        await (microphonePrompt ??= promptForMicrophone())
      }
      return statusOf("microphone") === "granted"
    },

    /** Prompts once ever, and doesn't wait for the answer. */
    askForScreen: (): boolean => {
      if (statusOf("screen") === "not-determined") {
        void sendToSettings("screen", `“${appName}” would like to record this computer's screen and audio.`)
      }
      return statusOf("screen") === "granted"
    },

    /** Prompts each time, and doesn't wait for the answer. */
    askForAccessibility: (): boolean => {
      if (statusOf("accessibility") === "granted") return true
      void sendToSettings(
        "accessibility",
        `“${appName}” would like to control this computer with accessibility features.`,
      )
      return false
    },

    /** A switch in the settings. The app isn't told. */
    set: (permission: Permission, status: PermissionStatus): void => {
      if (!permissions.includes(permission)) throw new Error(`There is no ${permission} permission on ${platform}.`)
      if (status === answerTo(permission)) return
      if (permission === "screen") screenNeedsRestart = status === "granted"
      answer(permission, status)
      if (permission === "screen" && screenNeedsRestart) void offerRestart()
    },

    /** From now on this is that user's computer. Answers whether it was another one's before. */
    switchUser: (user: string): boolean => {
      if (user === record.user || !Object.hasOwn(deps.users, user)) return false
      screenNeedsRestart = false
      record = { ...record, user }
      deps.onChange(record)
      return true
    },

    describe: () => ({
      user: deps.users[record.user]?.name ?? null,
      permissions: permissions.map((permission) => ({
        permission,
        status: answerTo(permission),
        needsRestart: permission === "screen" && screenNeedsRestart,
      })),
    }),
  }
}
