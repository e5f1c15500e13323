import { Row } from "../../ui/section.tsx"
import { Switch, type SwitchProps } from "../../ui/switch.tsx"

interface SwitchRowProps extends Pick<SwitchProps, "checked" | "onChange" | "data-testid"> {
  label: string
  description: string
}

export const SwitchRow = ({ label, description, ...rest }: SwitchRowProps) => (
  <Row label={label} description={description}>
    {labelId => <Switch {...rest} aria-labelledby={labelId} />}
  </Row>
)
