import { Redacted } from "effect"
import { NON_PRODUCTION_ENVIRONMENTS } from "../runtime-configuration.ts"

/** A test token is this prefix, the user id, a colon and the secret that the test backend also holds. */
export const EVAL_BYPASS_TOKEN_PREFIX = "eval-bypass:"
export const EVAL_BYPASS_SECRET_MIN_LENGTH = 32

export interface EvalBypassConfig {
  readonly environment: string
  readonly runtimeMode: string
  readonly bypass: string
  readonly secret: Redacted.Redacted
}

/** A server's side of the test sign-in, read from its own environment. */
export const readEvalBypassConfig = (env: Readonly<Record<string, string | undefined>>): EvalBypassConfig => ({
  environment: env["ENVIRONMENT"] ?? "",
  runtimeMode: env["NODE_ENV"] ?? "",
  bypass: env["EVAL_AUTH_BYPASS"] ?? "",
  secret: Redacted.make(env["EVAL_AUTH_BYPASS_SECRET"] ?? ""),
})

export const isEvalBypassEnabled = ({ environment, runtimeMode, bypass, secret }: EvalBypassConfig): boolean =>
  NON_PRODUCTION_ENVIRONMENTS.includes(environment) &&
  runtimeMode !== "production" &&
  bypass === "1" &&
  Redacted.value(secret).length >= EVAL_BYPASS_SECRET_MIN_LENGTH
