import { Deferred, Effect } from "effect"
import { expect, test } from "vitest"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { SessionEvent } from "#contract/session/session-event.ts"
import { ApiClientError } from "../backend/api-client-error.ts"
import { makeOrganizationChangeRelay } from "./organization-change-relay.ts"
import { granted, makeTestSession } from "./session.fixture.ts"

const common = { userId: UserId.make("mara"), emittedAt: "then" }
const SIGNED_OUT: SessionEvent = { _tag: "signed_out", ...common }
const movedTo = (id: string): SessionEvent => ({
  _tag: "organization_changed",
  ...common,
  organizationId: OrganizationId.make(id),
})
const change = (from: string | undefined, to: string) => ({
  kind: "organization_changed",
  ...(from && { fromOrganizationId: from }),
  toOrganizationId: to,
  at: "then",
})

const setUp = async () => {
  const world = makeTestSession()
  const streams: Array<{ readonly emit: (event: SessionEvent) => void; recover: () => void; isOpen: boolean }> = []
  const reads: Array<Deferred.Deferred<OrganizationId, ApiClientError>> = []
  const relay = makeOrganizationChangeRelay({
    sessionManager: world.session,
    runFork: world.runFork,
    now: world.now,
    // Each read waits on its own deferred, so a test can let an event overtake the answer.
    getCurrentOrganizationId: () => {
      reads.push(Deferred.makeUnsafe())
      return Deferred.await(reads.at(-1)!)
    },
    openSubscription: ({ onRecovered, onSignal }) => {
      const stream = { emit: onSignal, recover: onRecovered, isOpen: true }
      streams.push(stream)
      return () => void (stream.isOpen = false)
    },
  })
  relay.start()
  await world.signIn()
  await world.advance(0)
  // Drops what the sign-in itself pushed, so that the tests compare only what follows.
  world.pushes.length = 0
  // Settles the newest read only; null makes it fail with an `ApiClientError`.
  const answerRead = (id: string | null) => {
    const answer = id ? Effect.succeed(OrganizationId.make(id)) : Effect.fail(new ApiClientError({ message: "no" }))
    Deferred.doneUnsafe(reads.at(-1)!, answer)
    return world.advance(0)
  }
  const refresh = async () => {
    world.identity.reply(granted())
    await world.run(world.session.requestToken({ forceRefresh: true }))
    await world.advance(0)
  }
  const emit = (event: SessionEvent) => streams.at(-1)!.emit(event)
  return { ...world, relay, streams, reads, answerRead, refresh, emit, open: () => streams.map(({ isOpen }) => isOpen) }
}

test("a change of organization names the previous one; a read that ends after it is discarded", async () => {
  const { answerRead, emit, pushes } = await setUp()
  emit(movedTo("b"))
  // The event has already interrupted this read. If its answer still counted, the next change
  // would name "a" instead of "b" as the previous organization.
  await answerRead("a")
  emit(movedTo("c"))
  expect(pushes).toStrictEqual([change(undefined, "b"), change("b", "c")])
})

test("a change that was missed while the stream was interrupted is announced once it has recovered", async () => {
  const { advance, answerRead, emit, pushes, streams } = await setUp()
  const recover = async (organization: string) => {
    streams[0]!.recover()
    await advance(0)
    await answerRead(organization)
  }
  await answerRead("a")
  await recover("a")
  // The first recovery reads "a" again and announces nothing; the second finds "b" where "a" was
  // known. No event gave a time for that change, so it carries the test clock's time instead of
  // "then".
  await recover("b")
  emit(movedTo("c"))
  expect(pushes).toStrictEqual([{ ...change("a", "b"), at: "2026-03-10T09:00:00.000Z" }, change("b", "c")])
})

test("a refresh keeps the stream, and reads the organization only while it is unknown", async () => {
  const { answerRead, emit, logged, open, pushes, reads, refresh } = await setUp()
  await answerRead(null)
  await refresh()
  await answerRead("a")
  await refresh()
  emit(movedTo("b"))
  // The read at sign-in failed, so the first refresh starts a second one. That one succeeds, so
  // the second refresh starts none, which leaves two reads and one logged failure.
  expect([open(), reads.length, logged("seed_failed").length, pushes]).toEqual([[true], 2, 1, [change("a", "b")]])
})

test("a sign-out elsewhere ends the session once and closes the stream", async () => {
  const { advance, emit, open, pushes } = await setUp()
  emit(SIGNED_OUT)
  emit(SIGNED_OUT)
  await advance(0)
  expect([pushes, open()]).toEqual([[{ status: "unauthenticated" }], [false]])
})

test("another login gets a new stream and a new read, and the old stream's sign-out doesn't end it", async () => {
  const { advance, begin, emit, identity, open, reads, runFork, session, streams } = await setUp()
  const exchange = Promise.withResolvers<Response>()
  identity.reply(exchange.promise)
  runFork(session.onAuthCode("code", await begin()))
  // The first session is signed out while the code exchange of the next login is still waiting for
  // its answer.
  emit(SIGNED_OUT)
  await advance(0)
  exchange.resolve(granted("idris"))
  await advance(0)
  // This comes from the closed stream of "mara", so it must not touch the session of "idris".
  streams[0]!.emit(SIGNED_OUT)
  await advance(0)
  expect([session.currentUserId(), open(), reads.length]).toEqual(["idris", [false, true], 2])
})

test("follows a session that was there before it started, and none after it stopped", async () => {
  const { open, relay, signIn } = await setUp()
  relay.stop()
  // The relay no longer listens, so this sign-in opens no stream. The first `start` then finds the
  // session and opens one, and the second `start` changes nothing.
  await signIn()
  expect(open()).toEqual([false])
  relay.start()
  relay.start()
  expect(open()).toEqual([false, true])
})
