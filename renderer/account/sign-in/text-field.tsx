import type { ReactNode } from "react"
import { Field } from "../../ui/field.tsx"
import { Input, type InputProps } from "../../ui/input.tsx"

interface TextFieldProps extends Omit<InputProps, "onChange"> {
  label: string
  onChange: (value: string) => void
  /** Stands beside the input. */
  beside?: ReactNode
}

export const TextField = ({ label, onChange, beside, ...input }: TextFieldProps) => (
  <Field label={label}>
    {control => (
      <span className="flex gap-2">
        <Input {...control} {...input} onChange={event => onChange(event.target.value)} />
        {beside}
      </span>
    )}
  </Field>
)
