import { safeStorage } from "electron"

/** Encryption under a key that the OS keeps for this app and this user. Encrypting and decrypting throw. */
export interface EncryptedStorage {
  /** On some systems false until the shell is ready. */
  readonly isEncryptionAvailable: () => boolean
  readonly encryptString: (text: string) => Buffer
  readonly decryptString: (bytes: Buffer) => string
}

export const encryptedStorage: EncryptedStorage = {
  isEncryptionAvailable: () => safeStorage.isEncryptionAvailable(),
  encryptString: (text) => safeStorage.encryptString(text),
  decryptString: (bytes) => safeStorage.decryptString(bytes),
}
