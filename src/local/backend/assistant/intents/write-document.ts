import type { Reply, Turn } from "../turns/turn.ts"

/** Returns the `save` function of a reply that writes a Markdown document. It replaces one of the same name. */
export const writeDocument = (
  { person, steps, thread, world }: Turn,
  name: string,
  body: string,
): NonNullable<Reply["save"]> => {
  steps.push({ toolName: "create_artifact", label: `Writing “${name}”`, args: { name } })
  return () => {
    const text = `# ${name}\n\n${body}\n`
    const held = world.library.inThread(thread.id).find((artifact) => artifact.name === name)
    if (held) world.library.rewrite(held, text)
    const { id, kind } = held ?? world.library.addArtifact({ ownerId: person.id, threadId: thread.id, name, text })
    return { artifacts: [{ id, kind, title: name }] }
  }
}
