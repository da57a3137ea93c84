import { Context } from "effect"
import type { Tokens } from "./tokens.ts"
import type { World } from "./world.ts"

/** The dependencies of all handlers. */
export class Backend extends Context.Service<
  Backend,
  {
    readonly world: World
    readonly tokens: Tokens
    /** The origin to which the identity service redirects after the sign-in. It is also the audience of the tokens. */
    readonly appOrigin: string
    readonly identityOrigin: string
    /** The origin of the connectors' consent pages. */
    readonly consentOrigin: string
    /** This backend's https origin for browsers that can't resolve the local host names. */
    readonly loopbackTlsOrigin: string
    /** Lets automated tests skip the sign-in, with the bearer token `eval-bypass:` + user id + `:` + this secret. */
    readonly testSecret: string
  }
>()("orvo/local/Backend") {}
