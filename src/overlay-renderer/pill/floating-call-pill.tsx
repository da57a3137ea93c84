import { PILL_MIN_WIDTH } from "#contract/overlay/overlay-measures.ts"
import { RedesignedFloatingCallPill, type RowPillProps } from "./redesigned-floating-call-pill.tsx"
import { VerticalPill, type VerticalPillProps } from "./vertical-pill.tsx"

type Defaulted = "level" | "speaker" | "width"
type EitherLayoutProps = RowPillProps & VerticalPillProps
type FloatingCallPillProps = Omit<EitherLayoutProps, Defaulted> & Partial<Pick<EitherLayoutProps, Defaulted>>

/** The control that floats above a call, in the layout that its payload asks for. */
export const FloatingCallPill = ({
  level = 0,
  speaker = null,
  width = PILL_MIN_WIDTH,
  ...props
}: FloatingCallPillProps) =>
  props.payload.onCallActionsEnabled ? (
    <RedesignedFloatingCallPill {...props} level={level} speaker={speaker} />
  ) : (
    <VerticalPill {...props} level={level} speaker={speaker} width={width} />
  )
