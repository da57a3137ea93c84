import { errorDescriptionOf } from "#web/base/auth/identity-failures.ts"

// Maps a failed sign-in to one of a few causes that analytics can count. The first matching rule wins.
type Rule = readonly [cause: string, pattern: RegExp]

const VERIFY: Rule = ["verify_email", /verify/i]
const PKCE: Rule = ["pkce_mismatch", /pkce|code_verifier/i]
const STATE: Rule = ["state_expired", /state mismatch|invalid state|state_mismatch/i]
const CONSENT: Rule = ["consent_required", /consent/i]
const NETWORK: Rule = ["network_error", /network|fetch|timeout/i]

const causeOf = (text: string, rules: ReadonlyArray<Rule>): string =>
  rules.find(([, pattern]) => pattern.test(text))?.[0] ?? "unknown"

export const callbackFailureCause = (error: unknown): string =>
  error instanceof Error
    ? causeOf(`${error.name} ${error.message} ${errorDescriptionOf(error) ?? ""}`, [
        VERIFY,
        PKCE,
        STATE,
        CONSENT,
        NETWORK,
      ])
    : "unknown"

export const missingParamsCause = (explanation: string | null): string =>
  explanation === null ? "missing_provider_error" : causeOf(explanation, [VERIFY, CONSENT, STATE])
