import type { ReactNode } from "react"
import { Row, type RowProps } from "../../../ui/section.tsx"

interface ToolProps extends Pick<RowProps, "label" | "description"> {
  buttons: ReactNode
  /** Shown below the label and the buttons. */
  children?: ReactNode
  "data-testid"?: string
}

export const Tool = ({ label, description, buttons, children, ...rest }: ToolProps) => (
  <div {...rest}>
    <Row label={label} description={description}>
      {() => <div className="flex gap-2">{buttons}</div>}
    </Row>
    {children && <div className="-mt-0.5 px-3.5 pb-3.5">{children}</div>}
  </div>
)
