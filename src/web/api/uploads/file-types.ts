export const MAX_UPLOAD_BYTES = 10_000_000
export const MAX_UPLOAD_MEGABYTES = Math.floor(MAX_UPLOAD_BYTES / 1_000_000)
export const MAX_IMAGES_AT_ONCE = 30

export const DOCUMENT_FILE_TYPES = [
  { mimeType: "text/plain", extensions: [".txt"], label: "Plain Text" },
  { mimeType: "text/markdown", extensions: [".md", ".markdown"], label: "Markdown" },
  { mimeType: "text/vtt", extensions: [".vtt"], label: "WebVTT Subtitle" },
  { mimeType: "application/msword", extensions: [".doc"], label: "Word Document" },
  {
    mimeType: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
    extensions: [".docx"],
    label: "Word Document (OOXML)",
  },
  { mimeType: "application/pdf", extensions: [".pdf"], label: "PDF Document" },
] as const

export const IMAGE_FILE_TYPES = [
  { mimeType: "image/png", extensions: [".png"], label: "PNG Image" },
  { mimeType: "image/jpeg", extensions: [".jpg", ".jpeg"], label: "JPEG Image" },
  { mimeType: "image/webp", extensions: [".webp"], label: "WebP Image" },
  { mimeType: "image/gif", extensions: [".gif"], label: "GIF Image" },
] as const

export const supportedFileTypes = (withImages: boolean) => [
  ...DOCUMENT_FILE_TYPES,
  ...(withImages ? IMAGE_FILE_TYPES : []),
]

export const isImageMimeType = (mimeType: string): boolean =>
  IMAGE_FILE_TYPES.some((type) => type.mimeType === mimeType)

/** For the `accept` attribute of a file picker. */
export const uploadAcceptList = (withImages: boolean): string => {
  const types = supportedFileTypes(withImages)
  return [...types.flatMap(({ extensions }) => extensions), ...types.map(({ mimeType }) => mimeType)].join(",")
}

export const supportedFileTypesText = (withImages: boolean): string =>
  supportedFileTypes(withImages)
    .map(({ label }) => label)
    .join(", ")

export const EMPTY_FILE_MESSAGE = "File is empty. Please upload a non-empty document."
export const FILE_TOO_LARGE_MESSAGE = `File is too large. Maximum size is ${MAX_UPLOAD_MEGABYTES} MB.`

export const unsupportedFileTypeMessage = (withImages: boolean): string =>
  `Only ${supportedFileTypesText(withImages)} files are supported.`
