import { Effect } from "effect"
import { HttpServerRequest, HttpServerResponse } from "effect/http"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import type { AgendaItem } from "#web/api/agendas/meeting-agenda.ts"
import { ArtifactLibraryInvitationGroup } from "#web/api/library/artifact-library-invitation-group.ts"
import { ArtifactLibraryPublicGroup } from "#web/api/library/artifact-library-public-group.ts"
import { ShareLinkNotFound } from "#web/api/library/library-errors.ts"
import type { PublicPage } from "#web/api/library/public-share.ts"
import { optionalCaller } from "../authorization.ts"
import { serve } from "../serving.ts"
import type { World } from "../world.ts"
import { allEntries, canOpen } from "./entry-access.ts"
import { artifactDisplayTypeOf, nameOf } from "./entry-views.ts"
import type { Entry } from "./entry.ts"

const PENDING_LINK_COOKIE = "orvo_pending_link"

/** The readers of a call's results were mostly on that call, so their page invites them to try the product. */
const isInvitation = (entry: Entry): boolean => entry.type === "agenda" || entry.sourceType === "call"

const isPublic = (world: World, entry: Entry): boolean =>
  entry.sharing?.mode === "link" && allEntries(world).includes(entry)

const toPublicItem = ({ covered, origin, outcome, text }: Omit<AgendaItem, "kind">) => ({
  text,
  covered,
  outcome,
  addedByOrvo: origin === "agentLive",
})

const toPublicPage = (entry: Entry): PublicPage => {
  const page = { name: nameOf(entry), invitation: isInvitation(entry) }
  if (entry.type === "artifact") return { ...page, displayType: artifactDisplayTypeOf(entry), body: entry.text }
  const topics = entry.topics.map((topic) => ({ ...toPublicItem(topic), items: topic.items.map(toPublicItem) }))
  return { ...page, displayType: "agenda", body: { title: entry.title, topics } }
}

const opening = serve(ArtifactLibraryPublicGroup, (backend) => ({
  openShareLink: Effect.fnUntraced(function* ({ payload }) {
    const { world } = backend
    const link = world.library.links.byToken.get(payload.token)
    if (!link) return yield* new ShareLinkNotFound({ invitation: false })
    const { entry } = link
    const visitor = yield* optionalCaller(backend)
    const isReader = visitor !== undefined && canOpen(entry, visitor) && allEntries(world).includes(entry)
    if (!isReader && !isPublic(world, entry)) return yield* new ShareLinkNotFound({ invitation: isInvitation(entry) })
    if (visitor?.id !== entry.ownerId) link.opens++
    return isReader ? { fullView: entry.ref } : { publicPage: toPublicPage(entry) }
  }),
}))

const withPendingLink = (response: HttpServerResponse.HttpServerResponse, token: string) =>
  Effect.map(HttpServerRequest.HttpServerRequest, ({ headers }) =>
    HttpServerResponse.setCookieUnsafe(response, PENDING_LINK_COOKIE, token, {
      httpOnly: true,
      sameSite: "lax",
      secure: headers["origin"]?.startsWith("https:") ?? false,
      path: `${API_V1_PREFIX}/artifact-library/share/pending-link`,
      maxAge: token === "" ? 0 : "30 minutes",
    }),
  )

const visiting = serve(ArtifactLibraryInvitationGroup, ({ world }) => ({
  // Any token is kept, so that the answer doesn't reveal which ones exist.
  mintPendingLink: ({ payload }) => withPendingLink(HttpServerResponse.empty(), payload.token),
  redeemPendingLink: Effect.fnUntraced(function* () {
    const token = (yield* HttpServerRequest.HttpServerRequest).cookies[PENDING_LINK_COOKIE]
    if (!token) return yield* new ShareLinkNotFound({ invitation: false })
    return yield* withPendingLink(HttpServerResponse.jsonUnsafe({ token }), "")
  }),
  signalReading: ({ payload }) =>
    Effect.sync(() => {
      const link = world.library.links.byToken.get(payload.token)
      if (link && isPublic(world, link.entry)) world.library.links.hearReader(link, payload.marker)
    }),
}))

export const shareLinkHandlers = [opening, visiting]
