/*
 * Answers personality requests with the current user's id, never one from the request, so a caller
 * can read or change only their own settings.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { PersonalityGroup } from "#web/api/personality/personality-group.ts"
import { serve } from "../serving.ts"

export const personalityHandlers = serve(PersonalityGroup, ({ world }) => ({
  getPersonalitySettings: () => Effect.map(CurrentUser, ({ id }) => world.personality.of(id)),
  updatePersonalitySettings: ({ payload }) =>
    Effect.map(CurrentUser, ({ id }) => world.personality.change(id, payload)),
}))
