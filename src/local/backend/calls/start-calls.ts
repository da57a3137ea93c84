import { UserId } from "#contract/common/identifiers.ts"
import type { SeededPeople, World } from "../world.ts"
import { removeBot } from "./bot-life.ts"

/** Removes the bots of a user whose access has ended: nobody else could take them out of their calls. */
const recallBots = (world: World, ownerId: UserId): void => {
  world.preferences.of(ownerId).scheduledBots.clear()
  for (const bot of world.calls.botSessions) if (bot.ownerId === ownerId) removeBot(world, bot)
}

export const startCalls = (world: World, _people: SeededPeople): void =>
  world.on("session", ({ _tag }, to) => {
    const userId = UserId.make(to)
    if (_tag === "organization_changed" && world.people.removedFrom.has(userId)) recallBots(world, userId)
  })
