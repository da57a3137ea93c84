import type { EncryptedStorage } from "../../platform/encrypted-storage.ts"

const scramble = (bytes: Buffer) => Buffer.from(bytes.map((byte) => byte ^ 0x5a))

export const testEncryption: EncryptedStorage = {
  isEncryptionAvailable: () => true,
  encryptString: (text) => scramble(Buffer.from(text)),
  decryptString: (bytes) => scramble(bytes).toString(),
}
