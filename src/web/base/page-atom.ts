import { Atom, type AtomRegistry } from "effect/reactivity"

type Copy = (from: AtomRegistry.AtomRegistry, to: AtomRegistry.AtomRegistry) => void

const copies: Array<Copy> = []

/**
 * State of the page itself, which outlives a sign-out; every other atom ends with its user. For sign-in and for facts
 * about this computer, never for a user's data.
 */
export const pageAtom = <A>(makeInitial: () => A): Atom.Writable<A> => {
  const atom = Atom.keepAlive(Atom.writable(makeInitial, (context, value: A) => context.setSelf(value)))
  copies.push((from, to) => {
    if (from.has(atom)) to.set(atom, from.get(atom))
  })
  return atom
}

export const copyPageAtoms: Copy = (from, to) => copies.forEach((copy) => copy(from, to))
