import { expect, test } from "vitest"
import { artifactLinkParam } from "./entry-artifact.ts"

const id = "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a09"
const source = (type: string, ref = "7") => ({ sourceRef: { type, ref, label: null } })

test.for([
  [source("thread"), { type: "artifact", id }],
  [source("call"), { type: "call_artifact", callId: "7", kind: "summary" }],
  [
    { ...source("call"), kind: "media" },
    { type: "artifact", id },
  ],
  [source("call", ""), null],
  [{ ...source("thread"), id: "no uuid" }, null],
  [{ ...source("thread"), status: "superseded" }, null],
] as const)("the entry of the artifact %j", ([fields, ref]) => {
  expect(artifactLinkParam({ id, kind: "document", status: "ready", ...fields })).toEqual(ref)
})
