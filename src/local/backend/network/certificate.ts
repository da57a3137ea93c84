import { createHash, generateKeyPairSync, randomBytes, sign } from "node:crypto"

/** Encodes an element in DER: a tag, a length and the content. */
const der = (tag: number, ...parts: Array<Buffer>): Buffer => {
  const content = Buffer.concat(parts)
  const { length } = content
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255]
  return Buffer.concat([Buffer.from([tag, ...size]), content])
}

const sequence = (...parts: Array<Buffer>) => der(0x30, ...parts)
const oid = (hex: string) => der(0x06, Buffer.from(hex, "hex"))
const time = (date: Date) => der(0x17, Buffer.from(`${date.toISOString().replace(/[-:T]/g, "").slice(2, 14)}Z`))

const ECDSA_WITH_SHA256 = sequence(oid("2a8648ce3d040302"))
const COMMON_NAME = "550403"
const SUBJECT_ALTERNATIVE_NAME = "551d11"
const DAY_MS = 86_400_000

const toPem = (data: Buffer) =>
  `-----BEGIN CERTIFICATE-----\n${data.toString("base64").replace(/(.{64})/g, "$1\n")}\n-----END CERTIFICATE-----\n`

/**
 * Makes a new self-signed certificate at each start, for host names that exist only on this machine. The local desktop
 * tells its browser to accept the fingerprint of the key.
 */
export const makeCertificate = (host: string) => {
  const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "P-256" })
  const publicDer = publicKey.export({ type: "spki", format: "der" })
  const name = sequence(der(0x31, sequence(oid(COMMON_NAME), der(0x0c, Buffer.from(host)))))
  const alternativeNames = sequence(der(0x82, Buffer.from(host)))
  const content = sequence(
    der(0xa0, der(0x02, Buffer.from([2]))),
    der(0x02, Buffer.concat([Buffer.from([1]), randomBytes(8)])),
    ECDSA_WITH_SHA256,
    name,
    sequence(time(new Date(Date.now() - DAY_MS)), time(new Date(Date.now() + 90 * DAY_MS))),
    name,
    publicDer,
    der(0xa3, sequence(sequence(oid(SUBJECT_ALTERNATIVE_NAME), der(0x04, alternativeNames)))),
  )
  const signature = sign("sha256", content, privateKey)
  return {
    certificate: toPem(sequence(content, ECDSA_WITH_SHA256, der(0x03, Buffer.from([0]), signature))),
    key: privateKey.export({ type: "pkcs8", format: "pem" }) as string,
    fingerprint: createHash("sha256").update(publicDer).digest("base64"),
  }
}
