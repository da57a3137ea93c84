import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"

const BADGE_HEIGHT = 40

/**
 * A badge with two lines of text in an outline. Only its shape counts: it is used as a mask, in the colour of the text.
 */
const badge = (name: string, aspectRatio: number, [first, second]: readonly [string, string], namesAuditor = false) => {
  const width = BADGE_HEIGHT * aspectRatio
  const isWide = aspectRatio > 1
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} 40" font-family="Helvetica, Arial, sans-serif" text-anchor="middle">` +
    `<rect x=".5" y=".5" width="${width - 1}" height="39" rx="20" fill="none" stroke="#000"/>` +
    `<text x="50%" y="19" font-size="${isWide ? 12 : 8.5}" font-weight="700">${first}</text>` +
    `<text x="50%" y="${isWide ? 30 : 28}" font-size="7.5">${second}</text></svg>`
  return { name, namesAuditor, aspectRatio, image: `data:image/svg+xml,${encodeURIComponent(svg)}` }
}

export const COMPLIANCE_BADGES = [
  badge("AICPA SOC", 96 / 97, ["AICPA", "SOC"]),
  badge("AICPA SOC 2", 1, ["AICPA", "SOC 2"]),
  badge("GDPR", 96 / 97, ["GDPR", "EU"]),
  badge("ISO 27001 certified by", 512 / 173, ["ISO 27001", "CERTIFIED"], true),
  badge("ISO 42001 certified by", 567 / 192, ["ISO 42001", "CERTIFIED"], true),
]

const STATEMENT = "font-display text-2xl/8 tracking-tight"

const Testimonial = ({ quote, attribution }: Readonly<Record<"quote" | "attribution", string>>) => (
  <figure>
    <span aria-hidden className="block h-12 font-display text-7xl text-muted-foreground">
      “
    </span>
    <blockquote className={STATEMENT}>{quote}</blockquote>
    <figcaption className="type-helper mt-5 text-muted-foreground">{attribution}</figcaption>
  </figure>
)

const Compliance = ({ auditor }: { readonly auditor: string }) => (
  <>
    <p className="type-label mt-6">Secure and compliant</p>
    <div className="mt-3 flex flex-wrap gap-3">
      {COMPLIANCE_BADGES.map(({ aspectRatio, image, name, namesAuditor }) => (
        <span
          key={name}
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an image element couldn't take the text's colour
          role="img"
          aria-label={namesAuditor ? `${name} ${auditor}` : name}
          className="bg-muted-foreground"
          style={{ aspectRatio, height: BADGE_HEIGHT, mask: `url("${image}") center / contain no-repeat` }}
        />
      ))}
    </div>
  </>
)

/**
 * Only the deployment can vouch for a customer's quote or a certification, so they show only if its settings name them.
 */
export const LoginMarketingPanel = () => {
  const quote = runtimeSetting("TESTIMONIAL_QUOTE")
  const attribution = runtimeSetting("TESTIMONIAL_ATTRIBUTION")
  const auditor = runtimeSetting("COMPLIANCE_AUDITOR")
  return (
    <div className="flex h-full flex-col p-14">
      <div className="my-auto pb-8">
        {quote && attribution ? (
          <Testimonial quote={quote} attribution={attribution} />
        ) : (
          <p className={STATEMENT}>
            {PRODUCT_NAME} notices when your call begins and keeps the transcript, so that you can stay with your
            customer.
          </p>
        )}
      </div>
      <div aria-hidden className="border-b-2 border-foreground pb-2 pl-[68%]">
        <div className="size-8 rounded-full bg-primary" />
      </div>
      {auditor && <Compliance auditor={auditor} />}
      <p className="type-micro mt-3 text-muted-foreground">
        {PRODUCT_NAME} is made by Kelvra{auditor && " and is secure and compliant"}.
      </p>
    </div>
  )
}
