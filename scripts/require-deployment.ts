import { ExplainedFailure } from "./explained-failure.ts"

const LOCAL_BACKEND = "--local-backend"

/** The settings without which an installed app can't start, sign in or reach its backend. */
const REQUIRED = [
  "ORVO_API_BASE_URL",
  "ORVO_PRODUCT_DOMAIN",
  "ORVO_AUTH0_DOMAIN",
  "ORVO_AUTH0_CLIENT_ID",
  "ORVO_AUTH0_AUDIENCE",
  "ORVO_RECORDING_SDK_FOLDER",
]

/** Without them, the installer is signed but not notarized, and macOS refuses to open the app. */
const REQUIRED_BY_APPLE = ["APPLE_API_KEY", "APPLE_API_KEY_ID", "APPLE_API_ISSUER"]

/**
 * Without a backend's URL the build falls back to the local backend, which no customer's computer can reach. Only an
 * installer for a trial of that may lack a signature.
 */
export const requireDeployment = (
  args: ReadonlyArray<string>,
  environment: Readonly<Record<string, string | undefined>>,
  platform: string = process.platform,
): { readonly forceCodeSigning: boolean } => {
  const isForLocalBackend = args.includes(LOCAL_BACKEND)
  if (isForLocalBackend && environment["ORVO_API_BASE_URL"]) {
    throw new ExplainedFailure(`ORVO_API_BASE_URL names a backend, so leave out ${LOCAL_BACKEND}.`)
  }
  const required = platform === "darwin" ? [...REQUIRED, ...REQUIRED_BY_APPLE] : REQUIRED
  const missing = required.filter((name) => !environment[name])
  if (isForLocalBackend || missing.length === 0) return { forceCodeSigning: !isForLocalBackend }
  throw new ExplainedFailure(
    `An installer needs these settings in the environment: ${missing.join(", ")}.
docs/deployment.md explains them. "npm run package -- ${LOCAL_BACKEND}" makes one for the local backend, for a trial.`,
  )
}
