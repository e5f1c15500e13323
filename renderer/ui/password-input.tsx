import { Eye, EyeOff } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { IconButton } from "./icon-button.tsx"
import { Input, type InputProps } from "./input.tsx"

interface PasswordInputProps extends Omit<InputProps, "type" | "icon" | "end"> {
  /** Name the button at its end, in place of the usual words. */
  showLabel?: string
  hideLabel?: string
}

/** A field for a secret, which can be shown to see what was pasted. */
export function PasswordInput({ showLabel, hideLabel, ...props }: PasswordInputProps) {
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
          label={isShown ? (hideLabel ?? t("actions.hide")) : (showLabel ?? t("actions.show"))}
          disabled={props.disabled}
          // So near to the text it has to be easy to hit.
          className="size-[24px]!"
          onClick={() => setShown(!isShown)}
        />
      }
    />
  )
}
