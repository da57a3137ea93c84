import { Context } from "effect"
import type { Tokens } from "./tokens.ts"
import type { World } from "./world.ts"

/** What the handlers of every subject stand on. */
export class Backend extends Context.Service<
  Backend,
  {
    readonly world: World
    readonly tokens: Tokens
    /** Where the identity service sends people back to, and the audience of its tokens. */
    readonly appOrigin: string
    readonly identityOrigin: string
    /** Serves the consent pages of connectors. */
    readonly consentOrigin: string
    /** This backend by https, for a browser that can't resolve the local host names. */
    readonly loopbackTlsOrigin: string
    /** Opens the sign-in for automated tests: `eval-bypass:` + user id + `:` + this secret, as bearer token. */
    readonly testSecret: string
  }
>()("orvo/local/Backend") {}
