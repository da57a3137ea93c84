import { GuidanceCard } from "../guidance/guidance-card.tsx"
import type { ThinContextAnswer } from "./thin-answers.ts"

interface Props {
  readonly answer: ThinContextAnswer
  readonly firedAt: string
}

export const ThinContextAnswerCard = ({
  answer: { bullets, contextLine, eyebrow, metaLine, text },
  firedAt,
}: Props) => (
  <GuidanceCard
    eyebrow={eyebrow}
    timestamp={firedAt}
    metaLine={metaLine ?? undefined}
    contextLine={contextLine === null ? undefined : { text: contextLine, provenance: "synthesized" }}
  >
    {(bullets.length > 0 || text) && (
      <div className="flex flex-col gap-3">
        {bullets.length > 0 && (
          <ul className="list-disc space-y-1 pl-5 marker:text-muted-foreground">
            {bullets.map((bullet) => (
              <li key={bullet}>{bullet}</li>
            ))}
          </ul>
        )}
        {text && <p className="whitespace-pre-line">{text}</p>}
      </div>
    )}
  </GuidanceCard>
)
