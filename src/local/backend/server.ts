import { randomUUID } from "node:crypto"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import * as NodeHttpServer from "@effect/platform-node/NodeHttpServer"
import { Effect, Layer, ManagedRuntime, References } from "effect"
import { HttpMiddleware, HttpRouter, HttpServerResponse, HttpStaticServer } from "effect/http"
import { OrvoApi } from "./api.ts"
import { AuthorizationLive } from "./authorization.ts"
import { CalendarConsentLive } from "./calendar/calendar-consent.ts"
import { ChatInstallConsentLive } from "./chat/install-consent.ts"
import { ConsentLive } from "./connectors/consent-service.ts"
import { makeTrafficControls } from "./controls.ts"
import { makeDictationHandlers } from "./dictation.ts"
import { FLAG_CLIENT_HEADERS, makeFlagService } from "./flag-service.ts"
import { ExportedFilesLive } from "./library/exported-files.ts"
import { subjectHandlers } from "./handlers.ts"
import { APP_ORIGIN, CONSENT_ORIGIN, IDENTITY_ORIGIN } from "./hosts.ts"
import { IdentityLive } from "./identity-service.ts"
import { overflowStreams } from "./network/stream-overflow.ts"
import { startTlsFront } from "./network/tls-front.ts"
import { SchedulerLive } from "./onboarding/scheduler-service.ts"
import { Backend } from "./services.ts"
import { type Served, serveApi } from "./serving.ts"
import { InvitationGatesLive } from "./team/invitation-gates.ts"
import { makeTokens } from "./tokens.ts"
import { localConfigurationScript } from "./web-settings.ts"
import { makeWorld } from "./world.ts"

export interface BackendOptions {
  /** 0, the default, takes a free port. */
  readonly port?: number
  /** The built web app, served to ordinary browsers. */
  readonly webAppFolder?: string
  /** Keeps people signed in over a restart. */
  readonly keyFile?: string
  readonly now?: () => number
  /** For tests of the serving itself: these in place of all that are written. */
  readonly handlers?: ReadonlyArray<Served>
}

/** Node keeps the head of an answer back until its first byte; who opens a silent stream would wait for a keep-alive. */
const sendStreamHeadAtOnce = (_request: unknown, response: ServerResponse): void => {
  const writeHead = response.writeHead.bind(response) as (...args: Array<unknown>) => ServerResponse
  response.writeHead = (...args: Array<unknown>) => {
    writeHead(...args)
    const headers = args.at(-1) as Readonly<Record<string, string>>
    if (headers["content-type"] === "text/event-stream") response.flushHeaders()
    return response
  }
}

const LOOPBACK_ORIGIN = /^http:\/\/(127\.0\.0\.1|localhost):\d+$/

/** The desktop app's pages live on an origin of their own, and a browser's streams may move to another port. */
const cors = HttpMiddleware.cors({
  allowedOrigins: (origin) => origin === APP_ORIGIN || LOOPBACK_ORIGIN.test(origin),
  allowedMethods: ["GET", "POST", "PUT", "PATCH", "DELETE"],
  allowedHeaders: [
    "Authorization",
    "Content-Type",
    "X-Accept-Source-Types",
    "X-Amplitude-Device-Id",
    "X-Amplitude-Session-Id",
    "X-Client-Version",
    "X-Orvo-Desktop-Version",
    ...FLAG_CLIENT_HEADERS,
  ],
  exposedHeaders: ["x-sse-error-code"],
})

/** In an ordinary browser the web app finds the backend on its own origin. */
const browserConfiguration = (tlsOrigin: string) =>
  HttpRouter.add(
    "GET",
    "/env-config.js",
    HttpServerResponse.text(localConfigurationScript(tlsOrigin), { contentType: "text/javascript" }),
  )

/** The schemas bound path parameters. The router's own 100 characters would make a long calendar event id a 404. */
const routerConfig = { maxParamLength: Infinity }

export const startBackend = async (options: BackendOptions = {}) => {
  const { keyFile, now = Date.now, port = 0, webAppFolder } = options
  const flags = makeFlagService()
  const world = makeWorld(now, flags.isFlagOn)
  const testSecret = `${randomUUID()}${randomUUID()}`
  const { controls, middleware } = makeTrafficControls()
  const tokens = makeTokens(now, keyFile)

  const tls = await startTlsFront(() => httpPort)
  const loopbackTlsOrigin = `https://127.0.0.1:${tls.port}`

  const services = Layer.succeed(Backend, {
    world,
    testSecret,
    tokens,
    appOrigin: APP_ORIGIN,
    identityOrigin: IDENTITY_ORIGIN,
    consentOrigin: CONSENT_ORIGIN,
    loopbackTlsOrigin,
  })

  const handlers = options.handlers ?? [...subjectHandlers, ...makeDictationHandlers(now)]
  const gates = options.handlers ? Layer.empty : InvitationGatesLive
  const api = serveApi(OrvoApi, handlers).pipe(Layer.provide([AuthorizationLive, gates]))
  const webApp = webAppFolder ? HttpStaticServer.layer({ root: webAppFolder, spa: true }) : Layer.empty
  const routes = Layer.mergeAll(
    api,
    IdentityLive,
    ConsentLive,
    CalendarConsentLive,
    ChatInstallConsentLive,
    ExportedFilesLive,
    SchedulerLive,
    flags.routes,
    browserConfiguration(loopbackTlsOrigin),
    webApp,
    HttpRouter.middleware(cors, { global: true }),
    middleware,
  )

  const server = createServer().on("request", sendStreamHeadAtOnce)
  const overflow = overflowStreams(server)
  const cutConnections = (): void => {
    server.closeAllConnections()
    overflow.closeAllConnections()
  }
  const runtime = ManagedRuntime.make(
    HttpRouter.serve(routes, { disableLogger: true, disableListenLog: true, routerConfig }).pipe(
      Layer.provide(services),
      Layer.provide(NodeHttpServer.layer(() => server, { port, host: "127.0.0.1" })),
      // A person who runs Orvo reads the terminal for its addresses.
      Layer.provide(Layer.succeed(References.MinimumLogLevel, "Warn")),
    ),
  )
  await runtime.runPromise(Effect.void).catch((error: unknown) => {
    world.stop()
    tls.stop() // Or a port that is taken would leave the process waiting.
    throw error
  })
  const { port: httpPort } = server.address() as AddressInfo

  return {
    origin: `http://127.0.0.1:${httpPort}`,
    tlsAddress: `127.0.0.1:${tls.port}`,
    fingerprint: tls.fingerprint,
    /** The bearer token of a seeded person, for tests that don't sign in by hand. */
    tokenOf: (userId: string): string => `eval-bypass:${userId}:${testSecret}`,
    /** A token as the identity service issues it: the desktop app reads from it whose records it keeps. */
    accessTokenOf: (userId: string, lifeSeconds = 3600): string =>
      tokens.issue({ sub: userId, use: "access", exp: now() / 1000 + lifeSeconds }),
    world,
    setFlag: flags.setFlag,
    controls,
    /** Ends every open connection, as a network that goes away does. */
    cutConnections,
    stop: async (): Promise<void> => {
      world.stop()
      tls.stop()
      cutConnections()
      await runtime.dispose()
    },
  }
}
export type LocalBackend = Awaited<ReturnType<typeof startBackend>>
