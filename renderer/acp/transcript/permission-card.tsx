import { Check, ShieldQuestion } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { Badge } from "../../ui/badge.tsx"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import type { AcpPermissionItem, AcpPermissionOption } from "../timeline/types.ts"
import { optionName } from "./option-name.ts"
import { questionTitle } from "./question-title.ts"
import { shortenGaps } from "./shorten-gaps.ts"
import { maxLabelLength, oneLine } from "./turn-steps.ts"

const states = {
  pending: { key: "acp.pending", tone: "warn" },
  selected: { key: "acp.completed", tone: "ok" },
  rejected: { key: "acp.rejected", tone: "neutral" },
  cancelled: { key: "acp.cancelled", tone: "danger" },
} as const

const isRefusal = ({ kind }: AcpPermissionOption) => kind.startsWith("reject")

function stateOf({ status, options, selectedOptionId }: AcpPermissionItem) {
  const selected = options.find(({ optionId }) => optionId === selectedOptionId)
  return states[status === "selected" && selected && isRefusal(selected) ? "rejected" : status]
}

/**
 * Returns the option for the primary button: allowing the call once, so that a lasting permission is given only on
 * purpose.
 */
const prominentOption = (options: readonly AcpPermissionOption[]) =>
  options.find(({ kind }) => kind === "allow_once") ?? options.find(option => !isRefusal(option))

/** Returns the lasting permissions that the gateway puts behind "Reject" after some questions. */
const lateOptions = (options: readonly AcpPermissionOption[]) =>
  options.slice(options.findIndex(isRefusal) + 1 || options.length).filter(option => !isRefusal(option))

/**
 * Shows the end of a long text first. While more is above, there is a line at the top (the second gradient), which the
 * first gradient covers at the beginning of the text.
 */
const scrollsToEnd =
  "flex max-h-[45vh] flex-col-reverse overflow-y-auto [background:linear-gradient(var(--warn-soft),var(--warn-soft))_top/100%_4px_no-repeat_local,linear-gradient(var(--warn),var(--warn))_top/100%_1px_no-repeat]"

interface PermissionCardProps {
  item: AcpPermissionItem
  /** `shownAt` is when the question appeared, as in `tryAcceptAnswer`. */
  onSelect?: (requestId: string, optionId: string, shownAt: number) => void
}

/** A permission question. It stays in the transcript after it was answered. */
export function AcpPermissionCard({ item, onSelect }: PermissionCardProps) {
  const { t } = useTranslation("chat")
  const [shownAt] = useState(() => performance.now())
  const { status, requestId, options, selectedOptionId, answering } = item
  const isOpen = status === "pending"
  const state = stateOf(item)
  const prominent = prominentOption(options)
  const late = lateOptions(options)
  const usual = options.filter(option => !late.includes(option))
  // The late ones get the focus first: going back from the message field, "Reject" stays the next button. Once the
  // question is answered, one that wasn't chosen would only add a row to each card.
  const shownOptions = isOpen
    ? [...late, ...usual]
    : [...usual, ...late.filter(({ optionId }) => optionId === selectedOptionId)]
  const title = questionTitle(item.title, t)
  // An answered command could fill pages. Its own card has all of it, unlike those of other tools.
  const isShortened = !isOpen && /^exec: /.test(item.title)
  const shown = (text: string) => escapeHidden(shortenGaps(text, t))
  return (
    // biome-ignore lint/a11y/useSemanticElements: a set of fields has a look of its own.
    <div
      role="group"
      data-testid="acp-permission-card"
      // Screen readers read this label before the button that gets the focus, so it is short.
      aria-label={`${t("acp.permission")}: ${oneLine(title, maxLabelLength)}`}
      className={cx(
        "rounded-[10px] border border-line px-[12px] text-[13px]",
        isOpen ? "bg-warn-soft py-[10px]" : "py-[6px]",
      )}
    >
      <div className="flex items-start gap-2">
        <ShieldQuestion
          size={16}
          aria-hidden
          className={cx("mt-[2px] shrink-0", isOpen ? "text-warn" : "text-faint")}
        />
        {/* A long question shows its end, like the chat, and leaves room for the agent's explanation above it. */}
        <div className={cx("min-w-0 flex-1", isOpen && scrollsToEnd)}>
          <p aria-hidden={isShortened} className={cx("wrap-anywhere", isShortened && "line-clamp-3")}>
            <span className="text-muted">{t("acp.permission")}</span>{" "}
            <span className={cx("whitespace-pre-wrap", isOpen && "font-medium")}>{shown(title)}</span>
          </p>
        </div>
        <Badge tone={state.tone}>{t(state.key)}</Badge>
      </div>
      {options.length > 0 && (
        // Other rows are above the first, so that "Allow once" stays where the user has clicked before.
        <div className={cx("flex gap-1.5", isOpen ? "mt-2.5 flex-wrap-reverse" : "ml-[15px] flex-wrap")}>
          {shownOptions.map(option =>
            isOpen ? (
              <Button
                key={option.optionId}
                size="sm"
                variant={option === prominent ? "primary" : "outline"}
                disabled={answering || !onSelect}
                onClick={() => onSelect?.(requestId, option.optionId, shownAt)}
                // The name can contain a folder. The user must see all of what is allowed, so it wraps.
                className={cx(
                  "h-auto! min-h-[27px] max-w-full py-[3px] text-left whitespace-normal!",
                  late.includes(option) && "order-1",
                )}
              >
                <span className="wrap-anywhere">{shown(optionName(option.name, t))}</span>
              </Button>
            ) : (
              <PastOption
                key={option.optionId}
                name={shown(optionName(option.name, t))}
                isChosen={status === "selected" && option.optionId === selectedOptionId}
              />
            ),
          )}
        </div>
      )}
    </div>
  )
}

/** An option of an answered question, which takes little space. */
const PastOption = ({ name, isChosen }: { name: string; isChosen: boolean }) => (
  <Button
    size="sm"
    variant="ghost"
    disabled
    aria-pressed={isChosen}
    className={cx("h-[22px]! max-w-full px-[8px]! text-[12px]!", isChosen && "text-ink! opacity-100!")}
  >
    {isChosen && <Check size={12} aria-hidden className="shrink-0" />}
    <span className="truncate">{name}</span>
  </Button>
)
