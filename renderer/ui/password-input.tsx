import { Eye, EyeOff } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { IconButton } from "./icon-button.tsx"
import { Input, type InputProps } from "./input.tsx"

interface PasswordInputProps extends Omit<InputProps, "type" | "icon" | "end"> {
  /** This and `hideLabel` replace the usual names of the button at the field's end. */
  showLabel?: string
  hideLabel?: string
}

/** A field for a secret, which can be shown to check what was pasted. */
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
          // So close to the text, the button has to be easy to hit.
          className="size-[24px]!"
          onClick={() => setShown(!isShown)}
        />
      }
    />
  )
}
