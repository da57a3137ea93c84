import { Fragment } from "react"
import { MarkdownText } from "#design-system/markdown/markdown-text.tsx"
import { type DocumentLine, numberedLines, splitFrontmatter } from "./document-lines.ts"

const LineText = ({ line: { key, rest } }: { readonly line: DocumentLine }) => (
  <>
    {key && (
      <span data-frontmatter-key className="font-semibold text-foreground">
        {key}
      </span>
    )}
    {rest}
  </>
)

export const SkillDocumentSource = ({ text }: { readonly text: string }) => (
  <ol aria-label="Document source" className="p-4 font-mono text-sm text-secondary-foreground">
    {numberedLines(text).map((line) => (
      <li key={line.number} className="flex gap-4">
        <span aria-hidden className="min-w-[3ch] shrink-0 text-end text-muted-foreground select-none">
          {line.number}
        </span>
        <span className="min-w-0 wrap-anywhere whitespace-pre-wrap">
          <LineText line={line} />
        </span>
      </li>
    ))}
  </ol>
)

export const SkillDocumentRendered = ({ text }: { readonly text: string }) => {
  const { body, frontmatter } = splitFrontmatter(text)
  return (
    <div className="flex flex-col gap-6 p-4 sm:p-6">
      {frontmatter && (
        <pre
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- preformatted text, which no grouping tag is
          role="group"
          aria-label="Frontmatter"
          className="rounded bg-muted px-4 py-3 font-mono text-sm wrap-anywhere whitespace-pre-wrap text-muted-foreground"
        >
          {frontmatter.map((line) => (
            <Fragment key={line.number}>
              <LineText line={line} />
              {"\n"}
            </Fragment>
          ))}
        </pre>
      )}
      <MarkdownText text={body} media={false} className="max-w-document" />
    </div>
  )
}
