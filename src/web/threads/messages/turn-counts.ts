/**
 * Compares lists of turns by role, so that a caller can tell whether a later list holds a turn
 * that an earlier one didn't. It can go by number, against a baseline counted earlier, or by id,
 * against a set collected earlier; ids still work when old turns have left the list.
 */
export interface Turn {
  readonly id?: string | undefined
  readonly role: string
  readonly content: string
  readonly actions?: ReadonlyArray<{ readonly type: string; readonly cardKind?: string }> | null | undefined
}

type Turns = ReadonlyArray<Turn>

const ofRole = (messages: Turns, role: string) => messages.filter((message) => message.role === role)

export const countTurnsOfRole = (messages: Turns, role: string): number => ofRole(messages, role).length

export const countTurnsWithContent = (messages: Turns, role: string, content: string): number =>
  ofRole(messages, role).filter((message) => message.content === content).length

/**
 * Turns without an id are left out.
 */
export const turnIdsOfRole = (messages: Turns, role: string): ReadonlySet<string> =>
  new Set(ofRole(messages, role).flatMap(({ id }) => id ?? []))

export const hasMoreTurnsOfRole = (messages: Turns, role: string, baseline: number): boolean =>
  countTurnsOfRole(messages, role) > baseline

export const hasMoreTurnsWithContent = (messages: Turns, role: string, content: string, baseline: number): boolean =>
  countTurnsWithContent(messages, role, content) > baseline

/**
 * A turn without an id never counts as unseen; only the counts can notice it.
 */
export const hasUnseenTurnOfRole = (messages: Turns, role: string, seenIds: ReadonlySet<string>): boolean =>
  ofRole(messages, role).some(({ id }) => id !== undefined && !seenIds.has(id))
