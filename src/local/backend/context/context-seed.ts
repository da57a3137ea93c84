/*
 * Gives two of one person's workspaces a document each. A document goes in twice: as an upload,
 * which holds the text, and as a context item, which points to that upload by its id. Workspaces
 * are looked up by name, so they must exist before this runs.
 */
import type { SeededPeople, World } from "../world.ts"
import { workspaceHolder } from "./item-store.ts"

const DOCUMENTS = [
  {
    workspace: "Vessim Freight",
    filename: "Vessim pilot agreement.md",
    mimeType: "text/markdown",
    text: `# Pilot agreement: Vessim Freight and Halvorn

## Scope

The pilot covers the depots in Arnby and Kessock, with 46 drivers and four dispatchers.

## Success criteria

- Late arrivals fall by at least a third by the fourth week.
- A dispatcher plans a day in under an hour.

## After the pilot

- The pilot fee of 6,000 is credited against the first year if Vessim signs within thirty days of the review.
- Either side may end the pilot with five working days' notice.
- Pilot data is deleted thirty days after the pilot ends, unless a rollout is agreed.
`,
  },
  {
    workspace: "Renewals",
    filename: "Renewal playbook.txt",
    mimeType: "text/plain",
    text: `Start each renewal ninety days before the contract ends, with a review of how the seats are used.

The standard uplift is four percent a year. It is waived for customers who sign for two years.

A customer may give back up to a tenth of their seats without losing their volume discount.

The notice period is sixty days. Without notice a contract renews for twelve months.
`,
  },
] as const

export const seedContext = ({ context, workspaces }: World, { mara }: SeededPeople): void => {
  for (const { filename, mimeType, text, workspace: name } of DOCUMENTS) {
    // The `!` asserts that the lookup succeeds. Without a match `workspaceHolder` throws, so a
    // name in `DOCUMENTS` has to change together with its workspace.
    const workspace = workspaces.all.find((each) => each.ownerId === mara.id && each.name === name)!
    // The upload itself gets no `workspaceId`, so it stays null, and a document listing narrowed
    // to the workspace leaves it out. Only the item below ties it there.
    const { id } = context.uploads.add({ ownerId: mara.id, filename, mimeType, text })
    context.items.add(workspaceHolder(workspace), { id, origin: { kind: "uploaded" }, filename, fileType: mimeType })
  }
}
