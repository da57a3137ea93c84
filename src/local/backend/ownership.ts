import { Effect } from "effect"
import type { UserId } from "#contract/common/identifiers.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"

export interface Owned {
  readonly id: string
  readonly ownerId: UserId
}

export const callersOwn = <Item extends Owned>(items: ReadonlyArray<Item>) =>
  Effect.map(CurrentUser, ({ id }) => items.filter(({ ownerId }) => ownerId === id))

/** Another user's item is answered like one that doesn't exist. */
export const findOwn = <Item extends Owned, E>(items: ReadonlyArray<Item>, id: string, missing: E) =>
  Effect.flatMap(callersOwn(items), (own) => {
    const found = own.find((item) => item.id === id)
    return found ? Effect.succeed(found) : Effect.fail(missing)
  })

/** Removes the item in place, because tests keep references to the stores' lists. */
export const removeFrom = <Item>(items: Array<Item>, item: Item): void => {
  if (items.includes(item)) items.splice(items.indexOf(item), 1)
}
