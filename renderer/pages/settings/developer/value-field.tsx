import { Input } from "../../../ui/input.tsx"

interface ValueFieldProps {
  label: string
  value: string
  /** The reason why there is no value. */
  placeholder: string
  "data-testid"?: string
}

/** Shows a value that the user can copy, but not change. */
export const ValueField = ({ label, ...rest }: ValueFieldProps) => (
  <Input
    {...rest}
    readOnly
    aria-label={label}
    className="[&>input]:bg-canvas [&>input]:font-mono [&>input]:text-[12px] [&>input]:text-muted"
  />
)
