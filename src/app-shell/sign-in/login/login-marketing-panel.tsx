import { PRODUCT_NAME } from "#contract/product-name.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"

const AUDITOR = runtimeSetting("COMPLIANCE_AUDITOR") || "an independent auditor"
const BADGE_HEIGHT = 40

/** A seal of two lines in an outline. Only its shape counts: it is drawn as a mask, in the colour of the text. */
const badge = (name: string, aspectRatio: number, [first, second]: readonly [string, string]) => {
  const width = BADGE_HEIGHT * aspectRatio
  const isWide = aspectRatio > 1
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} 40" font-family="Helvetica, Arial, sans-serif" text-anchor="middle">` +
    `<rect x=".5" y=".5" width="${width - 1}" height="39" rx="20" fill="none" stroke="#000"/>` +
    `<text x="50%" y="19" font-size="${isWide ? 12 : 8.5}" font-weight="700">${first}</text>` +
    `<text x="50%" y="${isWide ? 30 : 28}" font-size="7.5">${second}</text></svg>`
  return { name, aspectRatio, image: `data:image/svg+xml,${encodeURIComponent(svg)}` }
}

export const COMPLIANCE_BADGES = [
  badge("AICPA SOC", 96 / 97, ["AICPA", "SOC"]),
  badge("AICPA SOC 2", 1, ["AICPA", "SOC 2"]),
  badge("GDPR", 96 / 97, ["GDPR", "EU"]),
  badge(`ISO 27001 certified by ${AUDITOR}`, 512 / 173, ["ISO 27001", "CERTIFIED"]),
  badge(`ISO 42001 certified by ${AUDITOR}`, 567 / 192, ["ISO 42001", "CERTIFIED"]),
]

export const LoginMarketingPanel = () => (
  <div className="flex h-full flex-col p-14">
    <figure className="my-auto pb-8">
      <span aria-hidden className="block h-12 font-display text-7xl text-muted-foreground">
        “
      </span>
      <blockquote className="font-display text-2xl/8 tracking-tight">
        {PRODUCT_NAME} had the answer on my screen before they finished the question. I now walk into every call with{" "}
        {PRODUCT_NAME}, and I walk out with the follow-up written.
      </blockquote>
      <figcaption className="type-helper mt-5 text-muted-foreground">Noor, account director at Quennby</figcaption>
    </figure>
    <div aria-hidden className="border-b-2 border-foreground pb-2 pl-[68%]">
      <div className="size-8 rounded-full bg-primary" />
    </div>
    <p className="type-label mt-6">Secure and compliant</p>
    <div className="mt-3 flex flex-wrap gap-3">
      {COMPLIANCE_BADGES.map(({ aspectRatio, image, name }) => (
        <span
          key={name}
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an image element couldn't take the text's colour
          role="img"
          aria-label={name}
          className="bg-muted-foreground"
          style={{ aspectRatio, height: BADGE_HEIGHT, mask: `url("${image}") center / contain no-repeat` }}
        />
      ))}
    </div>
    <p className="type-micro mt-3 text-muted-foreground">
      {PRODUCT_NAME} is made by Kelvra and is secure and compliant.
    </p>
  </div>
)
