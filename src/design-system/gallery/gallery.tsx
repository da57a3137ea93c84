import { buttonVariants } from "../controls/button.tsx"
import { Icon } from "../icons/icon.tsx"
import { Wordmark } from "../icons/wordmark.tsx"
import { Brands } from "./brands.tsx"
import { Controls } from "./controls.tsx"
import { Foundations } from "./foundations.tsx"
import { Layers } from "./layers.tsx"
import { Lists } from "./lists.tsx"
import { Markdown } from "./markdown.tsx"

export const Gallery = ({ theme }: { readonly theme: "dark" | "light" }) => (
  <main className="mx-auto max-w-[1280px] px-5 sm:px-10">
    <header className="flex flex-wrap items-center gap-4 py-8">
      <Wordmark label="Orvo" />
      <h1 className="mt-1.5 type-title text-muted-foreground">Design system</h1>
      <a
        href={theme === "dark" ? "?theme=light" : "?theme=dark"}
        className={buttonVariants({ variant: "outline", className: "ml-auto" })}
      >
        <Icon icon={theme === "dark" ? "ph:sun" : "ph:moon"} />
        {theme === "dark" ? "Show in light" : "Show in dark"}
      </a>
    </header>
    <Controls />
    <Layers theme={theme} />
    <Lists />
    <Brands />
    <Markdown />
    <Foundations />
  </main>
)
