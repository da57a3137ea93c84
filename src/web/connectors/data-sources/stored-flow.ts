/*
 * Keeps an OAuth flow per provider in session storage: its state, code verifier and return path.
 * `storeFlow` writes them together before the visit to the consent page, and the other functions
 * compare, read or discard them on the way back. The two secrets are dropped separately from the
 * return path, which is still needed after the exchange.
 */
import { Schema } from "effect"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { CONNECTORS_SETTINGS_PATH } from "../oauth/return-path.ts"

export const dataSourceStateKey = (provider: string): string => `data_source_state_${provider}`
export const dataSourceCodeVerifierKey = (provider: string): string => `data_source_code_verifier_${provider}`
export const dataSourceReturnPathKey = (provider: string): string => `data_source_return_path_${provider}`

/** The OAuth flow that this tab started. Per-tab storage carries it across the visit to the consent page. */
const flowOf = (provider: string) => {
  // Set by a refused access and never reset. Each call of `flowOf` has its own flag, so a caller
  // must ask the same object that it read or wrote through.
  let isRefused = false
  const onRefused = () => (isRefused = true)
  const text = (key: string) => storedValue({ key, schema: Schema.String, area: "session", perUser: true, onRefused })
  return {
    state: text(dataSourceStateKey(provider)),
    codeVerifier: text(dataSourceCodeVerifierKey(provider)),
    returnPath: text(dataSourceReturnPathKey(provider)),
    // A function and not a value, because the flag can change after this object has been returned.
    isRefused: () => isRefused,
  }
}

interface FlowSecrets {
  readonly state: string
  readonly codeVerifier: string
}

export const hasDataSourceState = (provider: string): boolean => flowOf(provider).state.read() !== null

export const dataSourceStateMatches = (provider: string, state: string): boolean =>
  flowOf(provider).state.read() === state

/** The flow can't be completed after this. Its return path stays for `getReturnPath`. */
export const discardFlowSecrets = (provider: string): void => {
  const flow = flowOf(provider)
  flow.state.write(null)
  flow.codeVerifier.write(null)
}

export const clearDataSourceOAuthState = (provider: string): void => {
  discardFlowSecrets(provider)
  flowOf(provider).returnPath.write(null)
}

/** All or nothing: false when the browser refused any of it. */
export const storeFlow = (provider: string, values: FlowSecrets & { readonly returnPath: string }): boolean => {
  const flow = flowOf(provider)
  flow.state.write(values.state)
  flow.returnPath.write(values.returnPath)
  flow.codeVerifier.write(values.codeVerifier)
  // Checked after the last write, since any of the three may be refused. If only the verifier was,
  // the state and return path are already stored and are removed here. The removal works on other
  // `flowOf` objects, so it doesn't affect the flag returned below.
  if (flow.isRefused()) clearDataSourceOAuthState(provider)
  return !flow.isRefused()
}

export const readFlowSecrets = (provider: string): FlowSecrets | "missing" | "refused" => {
  const flow = flowOf(provider)
  const [state, codeVerifier] = [flow.state.read(), flow.codeVerifier.read()]
  // Must follow both reads, as it is they that set the flag. Checked before the values, so that
  // blocked storage isn't reported as a missing flow.
  if (flow.isRefused()) return "refused"
  // One secret without the other can't complete a flow, so half a flow counts as missing.
  return state && codeVerifier ? { state, codeVerifier } : "missing"
}

/** Reads the return path and forgets it. */
export const getReturnPath = (provider: string): string => {
  const { returnPath } = flowOf(provider)
  const path = returnPath.read()
  returnPath.write(null)
  // A stored path is used only if `acceptedReturnPath` lets it through. A second call finds null
  // and so leads to the connectors settings.
  return acceptedReturnPath(path) ?? CONNECTORS_SETTINGS_PATH
}
