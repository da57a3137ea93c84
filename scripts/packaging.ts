import type { Configuration } from "electron-builder"

/** Replaces the builder's default file, so it repeats that file's three entitlements beside the microphone's. */
const MAC_ENTITLEMENTS = "scripts/entitlements.mac.plist"

/** What an installer holds and how its Electron is hardened. The app's code comes bundled, so no library goes along. */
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
  // The program can't be turned into a plain Node or be given a debugger, and runs only the code that it was signed with.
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
    // Electron's helpers and the recording SDK's sidecar are the processes that open the microphone.
    entitlementsInherit: MAC_ENTITLEMENTS,
    extendInfo: {
      NSMicrophoneUsageDescription: "Orvo listens to your calls when you record them, and to you when you dictate.",
      NSAudioCaptureUsageDescription: "Orvo listens to the other side of your calls when you record them.",
    },
  },
  win: { target: ["nsis"] },
  // Uploads nothing. It makes the feed's files, and the settings file without which the update service downloads nothing;
  // the address that counts is the one that the app sets when it starts.
  publish: { provider: "generic", url: "https://updates.orvo.test/orvo/${os}/${arch}" },
} satisfies Configuration
