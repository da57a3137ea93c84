// @vitest-environment happy-dom
import { screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPage } from "#testing/render-app.tsx"
import { press } from "../menus.fixture.ts"
import { CopyArtifactButton, DownloadArtifactButton } from "./artifact-file-buttons.tsx"

const artifactFrom = (type: string) => ({
  kind: "document",
  mimeType: "text/markdown",
  text: "# Plan",
  sourceRef: { type, ref: "t", label: "Q1/Q2: plan" },
})

test.for([
  ["Copied to clipboard", {}],
  ["Couldn't copy to clipboard", () => Promise.reject(new Error("Refused"))],
] as const)("copying ends in the toast %s", async ([toast, answer]) => {
  const main = installMainProcess({ [IpcChannel.ClipboardWrite]: answer })
  await renderPage(<CopyArtifactButton artifact={artifactFrom("thread")} />)
  await press("Copy")
  await screen.findByText(toast)
  expect(main.sentOn(IpcChannel.ClipboardWrite)).toEqual([{ text: "# Plan" }])
})

test.for([
  ["thread", "Q1_Q2_ plan.md"],
  ["skill", "SKILL.md"],
] as const)("a document from a %s is downloaded as %s", async ([sourceType, download]) => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue()
  onTestFinished(() => click.mockRestore())
  await renderPage(<DownloadArtifactButton artifact={artifactFrom(sourceType)} />)
  await press("Download")
  expect(click.mock.contexts).toMatchObject([{ download }])
})
