/*
 * Keeps personality settings in memory, one record per user, for as long as the store exists.
 */
import type { UserId } from "#contract/common/identifiers.ts"
import {
  DEFAULT_PERSONALITY_STEP,
  type PersonalityDimensions,
  type PersonalityDimensionsUpdate,
} from "#web/api/personality/personality.ts"
import type { StoreDeps } from "../events.ts"

const BALANCED: PersonalityDimensions = {
  communicationStyle: DEFAULT_PERSONALITY_STEP,
  initiative: DEFAULT_PERSONALITY_STEP,
  assertiveness: DEFAULT_PERSONALITY_STEP,
  informationDepth: DEFAULT_PERSONALITY_STEP,
}

/** Each user's settings for the assistant's style: four scales from 1 to 3. */
export const makePersonalityStore = (_deps: StoreDeps) => {
  const byUser = new Map<UserId, PersonalityDimensions>()
  const of = (userId: UserId): PersonalityDimensions => byUser.get(userId) ?? BALANCED
  return {
    of,
    change: (userId: UserId, update: PersonalityDimensionsUpdate): PersonalityDimensions => {
      // Spreads the update over the full current record, so scales it doesn't name keep their
      // value: after `{ initiative: 3 }`, a later `{ assertiveness: 1 }` leaves initiative at 3.
      byUser.set(userId, { ...of(userId), ...update })
      return of(userId)
    },
  }
}
