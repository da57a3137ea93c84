import { existsSync, globSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { describe, expect, onTestFinished, test } from "vitest"
import { LOCAL_HOST_SUFFIX } from "#local/backend/hosts.ts"
import { type Release, startUpdateFeed } from "#local/update-feed/update-feed.ts"
import { buildTestApp } from "./test-app.fixture.ts"

const INSTALLED = "the running version"
const RELEASE: Release = {
  version: "1.1.0",
  releaseNotes: "Faster",
  fileName: "Orvo-1.1.0.AppImage",
  contents: '#!/bin/sh\ntouch "$0.started"\n',
}

/** On Linux an app is one file, which the update service replaces and then starts. */
const startAgainst = async (release: Release) => {
  const feed = await startUpdateFeed()
  feed.publish(release)
  const app = await buildTestApp("updating-app.fixture", {
    "Orvo.AppImage": INSTALLED,
    "home/resources/app-update.yml": "updaterCacheDirName: orvo-updater",
  })
  onTestFinished(() => app.remove().then(feed.stop))
  const appFile = join(app.folder, "Orvo.AppImage")
  const cache = join(app.folder, "cache")
  const desktop = await app.launch({
    packaged: true,
    output: "pipe",
    hosts: { suffix: LOCAL_HOST_SUFFIX, httpOrigin: feed.origin, tlsAddress: "127.0.0.1:9", certificate: "" },
    env: { APPIMAGE: appFile, XDG_CACHE_HOME: cache },
  })
  let output = ""
  desktop.process.stdout?.on("data", (text) => (output += text))
  const downloads = () => globSync("**/*.AppImage", { cwd: cache })
  return { desktop, appFile, cache, downloads, output: () => output }
}

describe.runIf(process.platform === "linux")("the real update service", () => {
  test("stages a good download, and installs and starts it after the drain", async () => {
    const { appFile, desktop, downloads, output } = await startAgainst(RELEASE)
    await expect
      .poll(output)
      .toContain('update:ready {"version":"1.1.0","releaseNotes":"Faster","downloadUrl":"Orvo-1.1.0.AppImage"}')
    expect([downloads(), readFileSync(appFile, "utf8")]).toEqual([
      ["orvo-updater/pending/Orvo-1.1.0.AppImage"],
      INSTALLED,
    ])

    await desktop.perform({ do: "choose", menu: "application", path: [0] })
    expect(await desktop.exited).toBe(0)
    expect(output()).toMatch(/drain complete[^]*action=install-and-restart/)
    expect(readFileSync(appFile, "utf8")).toBe(RELEASE.contents)
    await expect.poll(() => existsSync(`${appFile}.started`)).toBe(true)
  })

  test("restarts the old version when the installation fails after the drain", async () => {
    const { cache, desktop, output } = await startAgainst(RELEASE)
    await expect.poll(output).toContain("update:ready")
    const firstRun = desktop.process.pid
    rmSync(cache, { recursive: true })

    await desktop.perform({ do: "choose", menu: "application", path: [0] })
    await expect.poll(() => desktop.process.pid).not.toBe(firstRun)
    expect(output()).toMatch(/drain complete[^]*update install failed/)
  })

  test("isn't installed by a restart, which the installer would undo", async () => {
    const { appFile, desktop, output } = await startAgainst(RELEASE)
    await expect.poll(output).toContain("update:ready")
    const firstRun = desktop.process.pid
    await desktop.perform({ do: "choose", menu: "application", path: [1] })
    await expect.poll(() => desktop.process.pid).not.toBe(firstRun)
    expect(output()).toContain("drain complete")
    expect(readFileSync(appFile, "utf8")).toBe(INSTALLED)
  })

  test("refuses a download with another digest, and installs nothing when the app quits", async () => {
    const tamperedContents = RELEASE.contents.replace("touch", "rm -f")
    const { appFile, desktop, downloads, output } = await startAgainst({ ...RELEASE, tamperedContents })
    await expect.poll(output).toMatch(/download failed error=.*sha512 checksum mismatch/)
    await desktop.perform({ do: "quit" })
    expect(await desktop.exited).toBe(0)
    expect(output()).not.toContain("update:ready")
    expect([downloads(), readFileSync(appFile, "utf8")]).toEqual([[], INSTALLED])
  })
})
