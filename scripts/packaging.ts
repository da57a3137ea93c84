import type { Configuration } from "electron-builder"

/** Replaces electron-builder's default file, so it contains that file's three entitlements and the microphone's. */
const MAC_ENTITLEMENTS = "scripts/entitlements.mac.plist"

/**
 * The contents of an installer, and how its Electron is hardened. The app's code is bundled, so no library is copied.
 */
export const packaging = {
  appId: "app.orvo.desktop",
  productName: "Orvo",
  directories: { output: "build/installers" },
  files: ["package.json", "build/main/**", "build/dist/**", "build/overlay/**", "!node_modules"],
  extraResources: [
    { from: "build/assets", to: "assets" },
    { from: "build/recording-sdk", to: "recording-sdk" },
  ],
  asar: true,
  protocols: [{ name: "Orvo", schemes: ["orvo"] }],
  // The installed program can't run as plain Node or with a debugger, and loads only the code that it was signed with.
  electronFuses: {
    runAsNode: false,
    enableCookieEncryption: true,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    enableEmbeddedAsarIntegrityValidation: true,
    onlyLoadAppFromAsar: true,
    loadBrowserProcessSpecificV8Snapshot: false,
    grantFileProtocolExtraPrivileges: false,
  },
  mac: {
    category: "public.app-category.business",
    target: ["dmg", "zip"],
    hardenedRuntime: true,
    entitlements: MAC_ENTITLEMENTS,
    // Needed because Electron's helpers and the recording SDK's sidecar open the microphone, not the main process.
    entitlementsInherit: MAC_ENTITLEMENTS,
    extendInfo: {
      NSMicrophoneUsageDescription: "Orvo listens to your calls when you record them, and to you when you dictate.",
      NSAudioCaptureUsageDescription: "Orvo listens to the other side of your calls when you record them.",
    },
  },
  win: { target: ["nsis"] },
  // Nothing is uploaded. This generates the files of the update feed, and the settings file that the updater requires.
  // The app replaces the URL when it starts.
  publish: { provider: "generic", url: "https://updates.orvo.test/orvo/${os}/${arch}" },
} satisfies Configuration
