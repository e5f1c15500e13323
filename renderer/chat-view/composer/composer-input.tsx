import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { cx } from "../../ui/cx.ts"
import { pastedFiles } from "../../ui/pasted-files.ts"
import { stageBuffers } from "./attachments/stage.ts"
import { focusOnTyping, offerFocus, setComposerInput } from "./composer-focus.ts"
import { getDraft, setDraft, useDraft } from "./draft.ts"
import { handleTokenKey, leaveToken } from "./skills/token-keys.ts"
import { TokenOverlay } from "./skills/token-overlay.tsx"
import { findTokens } from "./skills/tokens.ts"
import { useReturnedPrompt } from "./use-returned-prompt.ts"
import { writeText } from "./write-text.ts"

interface ComposerInputProps {
  /** Whether nothing can be sent. A text that was begun can be finished all the same. */
  isOff: boolean
  /** Whether a reply is under way. */
  sending: boolean
  placeholder?: string
  onSend: () => void
}

const movesCaret = /^(Arrow|Home|End|Page)/

/**
 * Shared with `TokenOverlay`. Space for a scroll bar is always reserved: lines would break differently when it appears.
 */
const textLayout = "px-1 py-3 leading-[22px] [scrollbar-gutter:stable] [unicode-bidi:plaintext]"

/**
 * The browser owns the text while the user types (an uncontrolled input), so that undo and input methods work as
 * everywhere. The draft follows the input, and only a change from elsewhere is written into it.
 */
export function ComposerInput({ isOff, sending, placeholder, onSend }: ComposerInputProps) {
  const { t } = useTranslation("chat")
  const input = useRef<HTMLTextAreaElement>(null)
  const [isComposing, setComposing] = useState(false)
  const composing = useRef(false)
  const compose = (isOn: boolean) => {
    composing.current = isOn
    setComposing(isOn)
  }

  useEffect(() => {
    setComposerInput(input.current)
    const follow = () => {
      const element = input.current!
      const { text } = getDraft()
      if (!composing.current && element.value !== text) writeText(element, text)
    }
    follow()
    const stop = useDraft.subscribe(follow)
    document.addEventListener("keydown", focusOnTyping)
    return () => {
      stop()
      document.removeEventListener("keydown", focusOnTyping)
      setComposerInput(null)
    }
  }, [])

  /** Whether the user has emptied the input. They may be about to write something else, so it isn't disabled yet. */
  const [isRewriting, setRewriting] = useState(false)
  const disabled = useDraft(({ text }) => !text) && isOff && !isRewriting

  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `sessionKey` repeats this when another chat opens.
  useEffect(() => {
    if (!disabled) offerFocus()
  }, [disabled, sessionKey])

  useReturnedPrompt(sessionKey, { sending, isComposing })

  const hasToken = useDraft(({ text }) => findTokens(text).length > 0)

  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const { key, shiftKey, nativeEvent } = event
    // These keys belong to an input method, where Enter accepts a candidate.
    if (composing.current || nativeEvent.isComposing || nativeEvent.keyCode === 229) return
    if (key === "Enter" && !shiftKey) {
      event.preventDefault()
      onSend()
    }
    if (handleTokenKey(event)) event.preventDefault()
    else if (key === "Backspace" && !getDraft().text) setDraft({ targetAgentId: null })
  }

  const handlePaste = (event: ClipboardEvent) => {
    const files = pastedFiles(event.clipboardData)
    if (!files.length) return
    event.preventDefault()
    stageBuffers(files)
  }

  return (
    <div className="relative -mr-2">
      <textarea
        ref={input}
        rows={1}
        disabled={disabled}
        placeholder={placeholder}
        aria-label={t("welcome.subtitle")}
        data-testid="chat-composer-input"
        onInput={({ currentTarget: { value } }) => {
          setRewriting(isOff && !value)
          setDraft({ text: value })
        }}
        onBlur={() => setRewriting(false)}
        onCompositionStart={() => compose(true)}
        onCompositionEnd={() => compose(false)}
        onKeyDown={handleKey}
        onKeyUp={({ key, currentTarget }) => movesCaret.test(key) && leaveToken(currentTarget)}
        onClick={({ currentTarget }) => leaveToken(currentTarget)}
        onPaste={handlePaste}
        className={cx(
          textLayout,
          "field-sizing-content block max-h-[240px] min-h-[48px] w-full resize-none bg-transparent outline-none placeholder:text-faint",
          hasToken && "text-transparent caret-ink",
        )}
      />
      {hasToken && <TokenOverlay input={input} className={textLayout} />}
    </div>
  )
}
