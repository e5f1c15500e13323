import { type RefObject, useLayoutEffect, useRef } from "react"
import { useTranslation } from "react-i18next"
import { useDraft } from "../draft.ts"
import { previewSkill } from "./preview-skill.ts"
import { findTokens } from "./tokens.ts"

interface TokenOverlayProps {
  input: RefObject<HTMLTextAreaElement | null>
  /** The classes with which the input lays out its text. */
  className: string
}

/**
 * Draws the draft a second time over the input, with its tokens highlighted: a textarea can't highlight words.
 * Everything in here must take up the same space as in the input. The cursor and the selection show through.
 */
export function TokenOverlay({ input, className }: TokenOverlayProps) {
  const { t } = useTranslation("chat")
  const layer = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const field = input.current!
    const follow = () => {
      layer.current!.scrollTop = field.scrollTop
    }
    follow()
    field.addEventListener("scroll", follow)
    return () => field.removeEventListener("scroll", follow)
  }, [input])

  const text = useDraft(draft => draft.text)
  const tokens = findTokens(text)
  return (
    <div
      ref={layer}
      data-testid="skill-token-overlay"
      onWheel={({ deltaY }) => input.current?.scrollBy(0, deltaY)}
      className={`${className} pointer-events-none absolute inset-0 overflow-hidden whitespace-pre-wrap wrap-break-word`}
    >
      {tokens.map(({ name, start, end }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one name can stand there twice.
        <span key={index}>
          {text.slice(tokens[index - 1]?.end ?? 0, start)}
          {/* A real button would be a box of its own, which changes where lines break. */}
          {/* biome-ignore lint/a11y/useSemanticElements: see above. */}
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: the input has the keys. */}
          <span
            role="button"
            tabIndex={-1}
            title={t("composer.skillPreviewTooltip")}
            onMouseDown={event => event.preventDefault()}
            onClick={() => previewSkill(name)}
            className="pointer-events-auto cursor-pointer rounded-[3px] bg-accent/12 text-accent shadow-[0_0_0_2px_color-mix(in_oklab,var(--accent)_12%,transparent)] hover:text-accent-hover"
          >
            /{name}
          </span>
          {text.slice(end - 2, end)}
        </span>
      ))}
      {text.slice(tokens.at(-1)?.end ?? 0)}
      {/* Keeps the height of an empty last line. */}
      {text.endsWith("\n") ? "\n" : "\u200b"}
    </div>
  )
}
