import { Check, X } from "lucide-react"
import { type FocusEvent, type FormEvent, type MouseEvent, useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { Button } from "../../ui/button.tsx"

interface RenameFieldProps {
  sessionKey: string
  title: string
  onEnd: () => void
}

export function RenameField({ sessionKey, title, onEnd }: RenameFieldProps) {
  const { t } = useTranslation("common")
  const [text, setText] = useState(title)
  const input = useRef<HTMLInputElement>(null)
  const ended = useRef(false)
  useEffect(() => {
    input.current?.focus()
    input.current?.select()
  }, [])

  const cancel = () => {
    ended.current = true
    onEnd()
  }
  const save = async () => {
    if (ended.current) return
    ended.current = true
    const label = text.trim()
    try {
      if (label) await useChatStore.getState().renameSession(sessionKey, label)
    } catch (error) {
      console.error("Failed to rename session:", error)
    }
    onEnd()
  }

  const onSubmit = (event: FormEvent) => {
    event.preventDefault()
    save()
  }
  const onBlur = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // When the whole window loses the focus, `relatedTarget` is null, but the field stays the active element.
    const stays = currentTarget.contains(relatedTarget ?? document.activeElement)
    if (!stays) save()
  }
  /** Keeps the focus in the field when a button is pressed, since losing it would save the name. */
  const keepFocus = (event: MouseEvent) => event.preventDefault()

  return (
    <form
      className="flex h-full items-center gap-0.5"
      onSubmit={onSubmit}
      onKeyDown={event => event.key === "Escape" && !event.nativeEvent.isComposing && cancel()}
      onBlur={onBlur}
    >
      <input
        ref={input}
        dir="auto"
        value={text}
        onChange={event => setText(event.target.value)}
        aria-label={t("sidebar.renameSessionPlaceholder")}
        className="h-full min-w-0 flex-1 rounded-lg border border-accent bg-surface px-2 text-[13px] outline-none"
      />
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={t("sidebar.saveSessionRename")}
        type="submit"
        onMouseDown={keepFocus}
      >
        <Check size={14} aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={t("sidebar.cancelSessionRename")}
        onMouseDown={keepFocus}
        onClick={cancel}
      >
        <X size={14} aria-hidden />
      </Button>
    </form>
  )
}
