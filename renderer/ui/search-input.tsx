import { Search, X } from "lucide-react"
import { useRef } from "react"
import { useTranslation } from "react-i18next"
import { IconButton } from "./icon-button.tsx"
import { Input } from "./input.tsx"

export interface SearchInputProps {
  value: string
  onChange: (value: string) => void
  placeholder: string
  className?: string
}

/** A field that filters what is below it. Escape clears it. */
export function SearchInput({ value, onChange, placeholder, ...rest }: SearchInputProps) {
  const { t } = useTranslation("common")
  const input = useRef<HTMLInputElement>(null)
  const clear = () => {
    onChange("")
    input.current?.focus()
  }
  return (
    <Input
      {...rest}
      ref={input}
      role="searchbox"
      icon={Search}
      value={value}
      placeholder={placeholder}
      aria-label={placeholder}
      onChange={event => onChange(event.target.value)}
      onKeyDown={event => {
        if (event.key === "Escape" && value) clear()
      }}
      end={value && <IconButton small icon={X} label={t("actions.clear")} onClick={clear} />}
    />
  )
}
