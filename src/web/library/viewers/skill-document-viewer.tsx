import { Fragment, useMemo } from "react"
import { MarkdownText } from "#design-system/markdown/markdown-text.tsx"
import { DocumentViewer } from "./document-viewer.tsx"
import { type FrontMatterValue, parseFrontMatter } from "./front-matter.ts"
import type { ViewerProps } from "./viewer-props.ts"

const FieldValue = ({ value }: { readonly value: FrontMatterValue }) =>
  typeof value === "string" ? (
    value
  ) : (
    <ul>
      {[...value].map(([name, text]) => (
        <li key={name}>
          {name}: {text}
        </li>
      ))}
    </ul>
  )

export const SkillDocumentViewer = (props: ViewerProps) => {
  const frontMatter = useMemo(() => parseFrontMatter(props.text), [props.text])
  if (!frontMatter) return <DocumentViewer {...props} />
  return (
    <div>
      <dl className="mb-6 grid grid-cols-[fit-content(40%)_minmax(0,1fr)] gap-x-6 gap-y-2 border-b border-border-subtle pb-6 type-helper wrap-break-word">
        {[...frontMatter.fields].map(([name, value]) => (
          <Fragment key={name}>
            <dt className="text-muted-foreground">{name}</dt>
            <dd>
              <FieldValue value={value} />
            </dd>
          </Fragment>
        ))}
      </dl>
      <MarkdownText text={frontMatter.body} media={false} />
    </div>
  )
}
