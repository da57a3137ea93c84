import type { Configuration } from "electron-builder"

/** What an installer holds and how its Electron is hardened. The app's code comes bundled, so no library goes along. */
export const packaging = {
  appId: "app.orvo.desktop",
  productName: "Orvo",
  directories: { output: "build/installers" },
  files: ["package.json", "build/main/**", "build/dist/**", "!node_modules"],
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
    extendInfo: {
      NSMicrophoneUsageDescription: "Orvo listens to your calls when you record them, and to you when you dictate.",
    },
  },
  win: { target: ["nsis"] },
  publish: null,
} satisfies Configuration
