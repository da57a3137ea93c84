import { expect, test } from "vitest"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

test("only the caller's own content can be added to a workspace as a source, and only once", async () => {
  const { api, world } = await connectWeb()
  const params = { id: world.workspaces.add({ ownerId: MARA.id, name: "Ostrel Health" }).id }
  const [hers, his] = [MARA, IDRIS].map(({ id }) => world.library.addArtifact({ ownerId: id, name: "Brief", text: "" }))
  const add = (contentItemId: string) =>
    api.workspaces.addSource({ params, payload: { sourceType: "saved_artifact", contentItemId, title: "Brief" } })

  const source = await run(add(hers!.id))
  await run(add(hers!.id))
  expect(await refusalOf(add(his!.id))).toBe("SourceNotFound")
  expect((await run(api.workspaces.listSources({ params, query: {} }))).items).toEqual([source])
})
