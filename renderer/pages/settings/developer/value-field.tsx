import { Input } from "../../../ui/input.tsx"

interface ValueFieldProps {
  label: string
  value: string
  /** Says why there is none. */
  placeholder: string
  "data-testid"?: string
}

/** A value to be copied. */
export const ValueField = ({ label, ...rest }: ValueFieldProps) => (
  <Input
    {...rest}
    readOnly
    aria-label={label}
    className="[&>input]:bg-canvas [&>input]:font-mono [&>input]:text-[12px] [&>input]:text-muted"
  />
)
