import { asPlainMarkdown, quoted } from "../../companion/reading/spoken-lines.ts"
import { contextOf } from "../../context/held-context.ts"
import { workspaceHolder } from "../../context/item-store.ts"
import { accountIn } from "../knowledge/accounts.ts"
import { readDossier } from "../knowledge/dossier.ts"
import type { Turn } from "../turns/turn.ts"
import { advice, bold, counted, day, listed, paragraphs, section } from "../wording.ts"
import type { Intent } from "./intent.ts"
import { chips } from "./offers.ts"

/** The workspace's other threads (latest first), its documents, and the customers that it is about. */
const readWorkspace = (turn: Turn) => {
  const { steps, thread, world } = turn
  const workspace = world.workspaces.all.find(({ id }) => id === thread.workspaceId)
  if (!workspace) return undefined
  steps.push({
    toolName: "read_workspace",
    label: `Reading the ${workspace.name} workspace`,
    args: { name: workspace.name },
  })
  const threads = world.threads.all
    .filter((other) => other.workspaceId === workspace.id && other !== thread && other.messages.length > 0)
    .toSorted((one, other) => other.lastMessageAt.localeCompare(one.lastMessageAt))
  const named = [workspace.name, ...threads.map(({ title }) => title)].flatMap((title) => accountIn(turn, title) ?? [])
  const accounts = [...new Map(named.map((account) => [account.key, account])).values()].slice(0, 3)
  const dossiers = accounts.map((account) => readDossier(turn, account))
  return {
    name: workspace.name,
    threads,
    documents: [
      ...contextOf(world, workspaceHolder(workspace)).map(({ filename }) => asPlainMarkdown(filename)),
      ...threads
        .flatMap(({ id }) => world.library.inThread(id))
        .map(({ changedAt, name }) => `${asPlainMarkdown(name)}, changed ${day(turn, changedAt)}`),
    ],
    accounts,
    dossiers,
  }
}

const aboutWorkspace = (
  cue: RegExp,
  title: string,
  answer: (turn: Turn, workspace: NonNullable<ReturnType<typeof readWorkspace>>) => string,
): Intent => ({
  cue,
  answer: (turn) => {
    const workspace = readWorkspace(turn)
    if (!workspace) return null
    const [account] = workspace.accounts
    return {
      title,
      text:
        answer(turn, workspace) ||
        `${bold(workspace.name)} holds nothing to go on yet: no calls, no deal and no open points.`,
      actions: account ? [chips(`Prepare me for ${account.name}`, `Draft a follow-up to ${account.name}`)] : [],
    }
  },
})

export const WORKSPACE: ReadonlyArray<Intent> = [
  aboutWorkspace(
    /\bwhat(['’]s| has)? changed\b|\bsynthesi[sz]e\b/i,
    "What changed",
    (turn, { documents, dossiers, name, threads }) =>
      paragraphs(
        threads.length + documents.length > 0 &&
          `${bold(name)} has ${listed([
            ...(threads.length > 0 ? [counted(threads.length, "other thread")] : []),
            counted(documents.length, "document"),
          ])}.`,
        section(
          turn,
          "Latest",
          dossiers.flatMap(({ news }) => news),
        ),
        section(
          turn,
          "Threads",
          threads.map(
            ({ lastMessageAt, title }) =>
              `${asPlainMarkdown(title)}, last active ${day(turn, Date.parse(lastMessageAt))}`,
          ),
        ),
        section(turn, "Documents", documents),
      ),
  ),
  aboutWorkspace(/\bnext steps\b|\bwho owes\b/i, "Next steps", (turn, { dossiers }) =>
    paragraphs(
      ...dossiers.map(
        ({ deal }) =>
          deal && `${bold(deal.company)} is due to close ${day(turn, deal.closesAt)}. ${advice(turn, deal.nextStep)}`,
      ),
      section(
        turn,
        "Who owes what",
        dossiers.flatMap(({ promises }) => promises),
      ),
      section(
        turn,
        "In the way",
        dossiers.flatMap(({ risks }) => risks),
      ),
    ),
  ),
  aboutWorkspace(/\b(risks|gaps|overlooking|am I missing)\b/i, "Risks and gaps", (turn, { dossiers }) =>
    paragraphs(
      section(
        turn,
        "Risks",
        dossiers.flatMap(({ risks }) => risks),
      ),
      section(turn, "Questions to ask", [...new Set(dossiers.flatMap(({ questions }) => questions))].map(quoted)),
    ),
  ),
]
