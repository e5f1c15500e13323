import { Eye, EyeOff } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { IconButton } from "./icon-button.tsx"
import { Input, type InputProps } from "./input.tsx"

/** A field for a secret, which can be shown to see what was pasted. */
export function PasswordInput(props: Omit<InputProps, "type" | "icon" | "end">) {
  const { t } = useTranslation("common")
  const [isShown, setShown] = useState(false)
  return (
    <Input
      autoComplete="off"
      spellCheck={false}
      {...props}
      type={isShown ? "text" : "password"}
      end={
        <IconButton
          small
          icon={isShown ? EyeOff : Eye}
          label={t(isShown ? "actions.hide" : "actions.show")}
          disabled={props.disabled}
          onClick={() => setShown(!isShown)}
        />
      }
    />
  )
}
