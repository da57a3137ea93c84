import { createHash } from "node:crypto"
import { cpSync, existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { build } from "vite"

const ROOT = join(import.meta.dirname, "..")

/** The folder from which a development build loads the recording SDK, and from which it is copied into installers. */
export const RECORDING_SDK_FOLDER = join(ROOT, "build/recording-sdk")
const ENTRY_FILE = "index.js"
const SETUP_FILE = "setup.js"

const buildStandIn = async (): Promise<void> => {
  await build({
    configFile: false,
    logLevel: "warn",
    root: ROOT,
    publicDir: false,
    build: {
      ssr: join(ROOT, "src/local/recording-sdk/package-entry.ts"),
      outDir: RECORDING_SDK_FOLDER,
      target: "node24",
      rolldownOptions: { output: { format: "cjs", entryFileNames: ENTRY_FILE } },
    },
  })
  const descriptor = { name: "local-recording-sdk", main: ENTRY_FILE, type: "commonjs" }
  writeFileSync(join(RECORDING_SDK_FOLDER, "package.json"), JSON.stringify(descriptor))
}

/**
 * Copies the vendor's SDK into the build if `ORVO_RECORDING_SDK_FOLDER` is set. Otherwise a build for the local backend
 * gets our stand-in, and any other build gets no SDK.
 */
export const provideRecordingSdk = async (environment: NodeJS.ProcessEnv): Promise<void> => {
  const vendorFolder = environment["ORVO_RECORDING_SDK_FOLDER"]
  if (vendorFolder) cpSync(vendorFolder, RECORDING_SDK_FOLDER, { recursive: true, verbatimSymlinks: true })
  else if (!environment["ORVO_API_BASE_URL"]) await buildStandIn()
  else
    console.warn(
      "ORVO_RECORDING_SDK_FOLDER is not set: this build has no recording SDK, so its desktop app won't start.",
    )
}

/** The digests of the SDK's scripts in the build. An installed app loads the SDK only if they match. */
export const recordingSdkManifest = () => {
  const manifest = [ENTRY_FILE, SETUP_FILE]
    .filter((file) => existsSync(join(RECORDING_SDK_FOLDER, file)))
    .map((file) => ({
      file,
      sha256: createHash("sha256")
        .update(readFileSync(join(RECORDING_SDK_FOLDER, file)))
        .digest("hex"),
    }))
  return manifest.length > 0 ? manifest : null
}
