import { BRAND_ICONS } from "../icons/brand-icons.ts"
import { Icon } from "../icons/icon.tsx"
import { Chapter, Specimen } from "./specimen.tsx"

const PUBLISHED_LOGOS = [
  "logos:atlassian",
  "logos:google-calendar",
  "logos:google-drive",
  "logos:google-gmail",
  "logos:microsoft-onedrive",
  "logos:microsoft-teams",
  "logos:notion-icon",
  "logos:salesforce",
  "logos:slack-icon",
  "simple-icons:claude",
  "simple-icons:openai",
]

const isMeetingIcon = (name: string) => name.startsWith("orvo-meeting:")
const NAMES = [...PUBLISHED_LOGOS, ...Object.keys(BRAND_ICONS)]

const Logos = ({ title, names }: { readonly title: string; readonly names: ReadonlyArray<string> }) => (
  <div className="col-span-full">
    <Specimen title={title} className="grid grid-cols-[repeat(auto-fill,minmax(12rem,1fr))] gap-4">
      {names.map((name) => (
        <span key={name} title={name} className="flex items-center gap-3">
          <span className="grid size-10 shrink-0 place-items-center rounded bg-icon-plate">
            <Icon icon={name} width={24} />
          </span>
          <Icon icon={name} />
          <span className="type-micro text-muted-foreground">{name.split(":")[1]}</span>
        </span>
      ))}
    </Specimen>
  </div>
)

export const Brands = () => (
  <Chapter title="Brands">
    <Logos title="Connectors and assistants" names={NAMES.filter((name) => !isMeetingIcon(name))} />
    <Logos title="Meeting platforms" names={NAMES.filter(isMeetingIcon)} />
  </Chapter>
)
