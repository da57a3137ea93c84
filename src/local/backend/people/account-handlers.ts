/*
 * Answers the account pages: acceptance of the terms, the user's profile, their team role and the
 * support configuration. Accepted terms and profile edits are held in maps inside their groups,
 * not in the people store. A new display name is the exception and is written to both places. The
 * reset handlers are defined elsewhere and only join the exported list here.
 */
import { randomUUID } from "node:crypto"
import { Effect } from "effect"
import type { UserId } from "#contract/common/identifiers.ts"
import { CustomerSupportGroup } from "#web/api/account/customer-support-group.ts"
import { InvalidProfile, type UserProfileResponse, type UserProfileUpdate } from "#web/api/account/user-profile.ts"
import { UserSettingsGroup } from "#web/api/account/user-settings-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { TeamContext } from "#web/api/library/entry-access.ts"
import { TermsAcceptanceGroup } from "#web/api/team/terms-acceptance-group.ts"
import { serve } from "../serving.ts"
import { isTeam } from "../team/organizations.ts"
import { isoTime } from "../time.ts"
import type { Person } from "./people-store.ts"
import { resetHandlers } from "./reset-handlers.ts"

/**
 * The map is a copy made at set-up. Later changes to onboardingCompletedAt, such as a reset that
 * clears it, don't affect the acceptance recorded here.
 */
const terms = serve(TermsAcceptanceGroup, ({ world }) => {
  // Users who have finished onboarding have accepted the terms before that.
  const acceptedAt = new Map([...world.people.byId.values()].map((person) => [person.id, person.onboardingCompletedAt]))
  return {
    getTermsStatus: () =>
      Effect.map(CurrentUser, ({ id }) => {
        // Covers both a user who isn't in the map and one whose onboarding was unfinished when it
        // was filled.
        const at = acceptedAt.get(id) ?? null
        return { accepted: at !== null, acceptedAt: at }
      }),
    acceptTerms: ({ payload: { signerName } }) =>
      Effect.map(world.people.caller, ({ email, id, organizationId }) => {
        const at = isoTime(world.now())
        acceptedAt.set(id, at)
        return {
          id: randomUUID(),
          organizationId,
          userId: id,
          acceptedAt: at,
          signerName,
          signerEmail: email,
          externalRecordId: null,
          externalSyncStatus: "pending",
        }
      }),
  }
})

const profile = serve(UserSettingsGroup, ({ world }) => {
  // Holds only the fields that users have sent. profileOf spreads them last, so that they win over
  // the defaults and the stored name.
  const edits = new Map<UserId, UserProfileUpdate>()
  const profileOf = ({ email, id, name, organizationId }: Person): UserProfileResponse => ({
    id,
    organizationId,
    email,
    displayName: name,
    company: null,
    role: null,
    avatarUrl: null,
    defaultModality: "text",
    ...edits.get(id),
  })
  return {
    getUserProfile: () => Effect.map(world.people.caller, profileOf),
    updateUserProfile: Effect.fnUntraced(function* ({ payload }) {
      // Refuses a name of spaces only, before anything is stored. An update without a name passes.
      if (payload.displayName?.trim() === "") return yield* new InvalidProfile({ message: "The name can't be empty." })
      const person = yield* world.people.caller
      // Merges with the earlier edits, so that an update of one field keeps the others.
      edits.set(person.id, { ...edits.get(person.id), ...payload })
      if (payload.displayName) world.people.rename(person.id, payload.displayName)
      // `person` still has the old name, because rename stores a new object. The answer is right
      // anyway, since displayName comes from the edits.
      return profileOf(person)
    }),
  }
})

const teamContext = serve(ArtifactLibraryGroup, ({ world }) => ({
  getTeamContext: () =>
    Effect.map(CurrentUser, ({ id, organizationId }): TeamContext => {
      // Comes before the role, because someone who signed up alone is an admin of their own
      // organisation but must still count as an individual.
      if (!isTeam(world, organizationId)) return { kind: "individual" }
      return { kind: "team", role: world.people.admins.has(id) ? "admin" : "member" }
    }),
}))

/** Returns no workspace, so that pages don't load the support messenger, which isn't available locally. */
const support = serve(CustomerSupportGroup, () => ({
  getCustomerSupportConfig: () => Effect.succeed({ appId: "", identityHash: "" }),
}))

export const accountHandlers = [terms, profile, teamContext, support, resetHandlers]
