import { cn } from "#design-system/styles/cn.ts"
import { SESSION_REPLAY_BLOCK_CLASS } from "#design-system/styles/shared-classes.ts"
import type { PublicPage } from "#web/api/library/public-share.ts"
import { AgendaView } from "../agenda/agenda-view.tsx"
import { ArtifactContent } from "../viewers/artifact-content.tsx"
import { PublicShareChrome, shareVisitor } from "./public-share-chrome.tsx"
import { SharePromoSection } from "./share-promo-section.tsx"
import { useReadingHeartbeat } from "./use-reading-heartbeat.ts"

/** The text of every type, "html" included, is rendered as a transcript or as sanitised Markdown. */
export const PublicShareBody = ({ page }: { readonly page: Extract<PublicPage, { body: string }> }) => {
  const isTranscript = page.displayType === "transcript"
  const isWebVtt = isTranscript && page.body.trimStart().startsWith("WEBVTT")
  // The page doesn't name its source. As plain Markdown, a skill's fields would become one large heading.
  const isSkill = page.body.startsWith("---")
  return (
    <ArtifactContent
      text={page.body}
      kind={isTranscript ? "transcript" : "document"}
      mimeType={isWebVtt ? "text/vtt" : "text/markdown"}
      sourceRef={{ type: isSkill ? "skill" : "thread", ref: "", label: page.name }}
      headerShowsTitle
    />
  )
}

interface PublicSharePageViewProps {
  readonly token: string
  readonly page: PublicPage
  readonly signedIn: boolean
  readonly onSignIn: () => void
  readonly onSignUp: () => void
}

export const PublicSharePageView = ({ token, page, signedIn, onSignIn, onSignUp }: PublicSharePageViewProps) => {
  const { displayType, invitation, name } = page
  useReadingHeartbeat(token, invitation)

  const Title = invitation ? "div" : "header"
  const content = (
    <main className="flex-1 px-6 py-10 sm:py-14">
      <div className={cn("mx-auto", displayType === "agenda" ? "max-w-agenda" : "max-w-document")}>
        <Title className="mb-8">
          <h1 className="type-greeting text-balance wrap-anywhere">{name}</h1>
        </Title>
        {page.displayType === "agenda" ? (
          <AgendaView view={{ form: "public", agenda: page.body }} />
        ) : (
          <PublicShareBody page={page} />
        )}
        {invitation && !signedIn && <SharePromoSection displayType={displayType} onSignUp={onSignUp} />}
      </div>
    </main>
  )
  return (
    <div className={SESSION_REPLAY_BLOCK_CLASS}>
      {invitation ? (
        <PublicShareChrome visitor={shareVisitor(signedIn, onSignIn)}>{content}</PublicShareChrome>
      ) : (
        content
      )}
    </div>
  )
}
