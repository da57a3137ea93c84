/** What browsers call a screenshot that has no name of its own. */
const GENERIC_NAMES = new Set(["", "image.png", "image.jpeg", "image.jpg", "image.gif"])

const isImage = (file: File | null): file is File => file?.type.startsWith("image/") ?? false

const twoDigits = (...numbers: ReadonlyArray<number>) => numbers.map((n) => String(n).padStart(2, "0")).join("")

const timestamp = (at: Date): string =>
  `${twoDigits(at.getFullYear(), at.getMonth() + 1, at.getDate())}-${twoDigits(at.getHours(), at.getMinutes(), at.getSeconds())}`

export const collectPastedImages = (
  { files, items }: Pick<DataTransfer, "files" | "items">,
  pastedAt: Date,
): ReadonlyArray<File> => {
  const listed = Array.from(files).filter(isImage)
  const images = listed.length > 0 ? listed : Array.from(items, (item) => item.getAsFile()).filter(isImage)
  const unnamed = images.filter(({ name }) => GENERIC_NAMES.has(name))
  return images.map((image) => {
    if (!unnamed.includes(image)) return image
    const number = unnamed.length > 1 ? `-${unnamed.indexOf(image) + 1}` : ""
    const extension = image.type === "image/jpeg" ? "jpg" : image.type.slice("image/".length)
    return new File([image], `pasted-image-${timestamp(pastedAt)}${number}.${extension}`, { type: image.type })
  })
}
