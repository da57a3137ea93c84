import { safeStorage } from "electron"

/** Encryption with a key that the OS keeps for this app and user. Both operations throw on failure. */
export interface EncryptedStorage {
  /** On some systems false until Electron is ready. */
  readonly isEncryptionAvailable: () => boolean
  readonly encryptString: (text: string) => Buffer
  readonly decryptString: (bytes: Buffer) => string
}

export const encryptedStorage: EncryptedStorage = {
  isEncryptionAvailable: () => safeStorage.isEncryptionAvailable(),
  encryptString: (text) => safeStorage.encryptString(text),
  decryptString: (bytes) => safeStorage.decryptString(bytes),
}
