import { Schema } from "effect"
import { entryRefText } from "#web/api/library/entry-ref.ts"
import {
  type ManagedCursor,
  ManagedCursorText,
  type ManagedEntry,
  type ManagedListQuery,
  type ManagedPage,
} from "#web/api/library/library-pages.ts"
import type { Person } from "../people/people-store.ts"
import type { World } from "../world.ts"
import { accessSummaryOf, allEntries, manages } from "./entry-access.ts"
import { displayTypeOf, nameOf, toSharingPerson } from "./entry-views.ts"
import { LIBRARY_PAGE_SIZE } from "./library-page.ts"

type Place = Omit<ManagedCursor, "namedAt">

const placeOf = ({ author, name, ref }: ManagedEntry): Place => ({ ownerName: author.name, entryName: name, ref })

const byAuthorAndName = (one: Place, other: Place): number =>
  one.ownerName.localeCompare(other.ownerName) ||
  one.entryName.localeCompare(other.entryName) ||
  entryRefText(one.ref).localeCompare(entryRefText(other.ref))

export const managedPage = (world: World, admin: Person, { cursor }: ManagedListQuery): ManagedPage => {
  const after = cursor === undefined ? null : Schema.decodeSync(ManagedCursorText)(cursor)
  const rest = allEntries(world)
    .filter((entry) => manages(world, entry, admin))
    .map((entry): ManagedEntry => ({
      ref: entry.ref,
      displayType: displayTypeOf(entry),
      name: nameOf(entry),
      author: toSharingPerson(world, entry.ownerId),
      access: accessSummaryOf(entry),
    }))
    .filter((entry) => after === null || byAuthorAndName(after, placeOf(entry)) < 0)
    .toSorted((one, other) => byAuthorAndName(placeOf(one), placeOf(other)))

  const entries = rest.slice(0, LIBRARY_PAGE_SIZE)
  const last = rest.length > entries.length ? entries.at(-1)! : null
  return {
    entries,
    nextCursor: last && Schema.encodeSync(ManagedCursorText)({ ...placeOf(last), namedAt: world.now() }),
  }
}
