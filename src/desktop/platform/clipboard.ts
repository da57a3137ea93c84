import { clipboard } from "electron"

export const systemClipboard = {
  writeText: (text: string): Promise<void> => clipboard.writeText(text),
}
