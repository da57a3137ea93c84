import { Slot } from "radix-ui/slot"
import { cloneElement, type ComponentProps, isValidElement, type ReactNode } from "react"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"
import { FOCUS_RING, LINK_UNDERLINE } from "../styles/shared-classes.ts"

export const isExternalHref = (href: string | undefined): boolean => {
  if (href === undefined) return false
  try {
    return new URL(href, location.href).origin !== location.origin
  } catch {
    return false // An invalid URL doesn't lead to another site.
  }
}

const LinkContent = ({ external, children }: { readonly external: boolean; readonly children: ReactNode }) => (
  <>
    {/* In the link's padding, since a line may break after an inline icon, which would then end the line by itself. */}
    {external && <Icon icon="ph:arrow-up-right" className="absolute start-0 top-[0.06em] size-[1em]" />}
    <span className={LINK_UNDERLINE}>{children}</span>
    {!external && <Icon icon="ph:link" className="ml-[0.2em] inline size-[1em] align-[-0.125em]" />}
  </>
)

export interface LinkProps extends ComponentProps<"a"> {
  readonly external?: boolean | undefined
  /**
   * Applies the classes and attributes to the only child, such as the router's link, instead of rendering an anchor.
   */
  readonly asChild?: boolean | undefined
}

export const Link = ({
  href,
  external = isExternalHref(href),
  asChild,
  target,
  rel,
  className,
  children,
  ...props
}: LinkProps) => {
  const attributes = {
    "data-slot": "link",
    href,
    target: target ?? (external ? "_blank" : undefined),
    rel: rel ?? (external ? "noopener noreferrer" : undefined),
    className: cn("group/link rounded text-link", external && "relative ps-[1.2em]", FOCUS_RING, className),
    ...props,
  }
  if (asChild && isValidElement<{ readonly children?: ReactNode }>(children)) {
    const content = <LinkContent external={external}>{children.props.children}</LinkContent>
    return <Slot {...attributes}>{cloneElement(children, undefined, content)}</Slot>
  }
  return (
    <a {...attributes}>
      <LinkContent external={external}>{children}</LinkContent>
    </a>
  )
}
