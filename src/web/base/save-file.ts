/**
 * Saves a file through the browser's downloads. The object URL outlives the click, because the browser reads it later.
 */
export const saveFile = (
  { blob, filename }: { readonly blob: Blob; readonly filename: string },
  revokeAfterMs: number,
): void => {
  const link = Object.assign(document.createElement("a"), { href: URL.createObjectURL(blob), download: filename })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(link.href), revokeAfterMs)
}
