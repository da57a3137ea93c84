import { createHash } from "node:crypto"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { stringify } from "yaml"

export interface Release {
  readonly version: string
  readonly releaseNotes?: string
  /** The file extension determines the system for which the installer is. */
  readonly fileName: string
  readonly contents: string
  /** Served instead of `contents`, but the feed keeps that digest. Simulates a corrupted or malicious download. */
  readonly tamperedContents?: string
}

const FEED_PATH = /^\/orvo\/(?:mac|win|linux)\/\w+\/([^/]+)$/
const CHANNEL_FILE = /^latest(?:-[\w-]+)?\.yml$/

const channelFile = ({ contents, fileName, releaseNotes, version }: Release): string => {
  const sha512 = createHash("sha512").update(contents).digest("base64")
  const files = [{ url: fileName, sha512, size: Buffer.byteLength(contents) }]
  return stringify({ version, files, path: fileName, sha512, releaseNotes })
}

/** Simulates the update server: a static feed with one release, which is the same for all systems. */
export const startUpdateFeed = async () => {
  let release: Release | undefined

  const read = (name: string): string | undefined => {
    if (!release) return undefined
    if (CHANNEL_FILE.test(name)) return channelFile(release)
    return name === release.fileName ? (release.tamperedContents ?? release.contents) : undefined
  }

  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? "/", "http://feed")
    const body = read(FEED_PATH.exec(pathname)?.[1] ?? "")
    response.writeHead(body === undefined ? 404 : 200).end(body)
  })
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve))

  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    publish: (next: Release): void => void (release = next),
    stop: (): Promise<void> => {
      server.closeAllConnections()
      return new Promise((resolve) => server.close(() => resolve()))
    },
  }
}
