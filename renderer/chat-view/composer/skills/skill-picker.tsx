import { Puzzle } from "lucide-react"
import { Popover } from "radix-ui"
import { type RefObject, useState } from "react"
import { useTranslation } from "react-i18next"
import { cx } from "../../../ui/cx.ts"
import { menuPanel } from "../../../ui/menu-style.ts"
import { focusComposer, offerFocus } from "../composer-focus.ts"
import { useDraft } from "../draft.ts"
import { PickerButton } from "../pickers/picker-button.tsx"
import { loadSkills } from "./composer-skills.ts"
import { insertToken } from "./insert-token.ts"
import { SkillMenu } from "./skill-menu.tsx"
import { findTokens } from "./tokens.ts"

interface SkillPickerProps {
  disabled: boolean
  /** The composer's box. The menu opens above it, so that the draft with its tokens stays in view. */
  field: RefObject<HTMLElement | null>
}

/** Lets the user choose a skill for the next message. */
export function SkillPicker({ disabled, field }: SkillPickerProps) {
  const { t } = useTranslation("chat")
  const [isOpen, setOpen] = useState(false)
  const hasToken = useDraft(({ text }) => findTokens(text).length > 0)
  const changeOpen = (isOpening: boolean) => {
    setOpen(isOpening)
    if (isOpening) loadSkills()
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={changeOpen}>
      <Popover.Anchor virtualRef={field as RefObject<HTMLElement>} />
      <Popover.Trigger asChild>
        <PickerButton
          icon={Puzzle}
          title={t("composer.pickSkill")}
          disabled={disabled}
          className={cx("min-w-fit!", (isOpen || hasToken) && "bg-accent-soft! text-accent!")}
        >
          {t("composer.skillButton")}
        </PickerButton>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          aria-label={t("composer.pickSkill")}
          side="top"
          align="start"
          sideOffset={6}
          collisionPadding={8}
          onCloseAutoFocus={event => {
            event.preventDefault()
            offerFocus()
          }}
          className={cx(
            menuPanel,
            "flex max-h-[min(26rem,var(--radix-popover-content-available-height))] w-[300px] flex-col overflow-hidden!",
          )}
        >
          <SkillMenu
            onLeave={() => {
              setOpen(false)
              focusComposer()
            }}
            onChoose={skill => {
              setOpen(false)
              insertToken(skill)
            }}
          />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}
