import { ChevronDown, ChevronRight, FileText, Globe, type LucideIcon, Search, Wrench } from "lucide-react"
import { memo } from "react"
import { useTranslation } from "react-i18next"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { cx } from "../../ui/cx.ts"
import { writtenText } from "../timeline/file-activity/tool-changes.ts"
import { asRecord, asText } from "../timeline/typed-fields.ts"
import type { AcpMessagePart, AcpToolCallItem } from "../timeline/types.ts"
import { isFinished, useIsFresh, useItemExpandedOverride } from "./folds.ts"
import { AcpMessagePartView } from "./message-part.tsx"
import { isStatusCall, toolTitle } from "./status-call.ts"
import { ToolStatus } from "./tool-status.tsx"
import { maxLabelLength, oneLine } from "./turn-steps.ts"

const icons: Record<string, LucideIcon> = { read: FileText, search: Search, fetch: Globe }

const hasResult = ({ error, outputParts }: AcpToolCallItem) => Boolean(error) || outputParts.length > 0
const commandOf = ({ input }: AcpToolCallItem) => asText(asRecord(input)?.command)

interface ToolCardProps {
  item: AcpToolCallItem
  /** Whether the card is part of a group, whose heading says that these are tool calls. */
  grouped?: boolean
}

/** A tool call with its status and output. */
export const AcpToolCallCard = memo(({ item, grouped = false }: ToolCardProps) => {
  const { t } = useTranslation("chat")
  const [override, setOpen] = useItemExpandedOverride(item.id)
  const isFresh = useIsFresh(item)
  const written = writtenText(item)
  const canOpen = hasResult(item) || Boolean(commandOf(item) ?? written)
  const title = toolTitle(item.title)
  // The question for permission names only the file, so what would be written is open until it is answered.
  const isAskedFor = item.status === "pending" && written !== undefined
  const isOpen = canOpen && (override ?? (isAskedFor || (hasResult(item) && (!isFinished(item) || isFresh))))
  const Icon = icons[item.toolKind ?? ""] ?? Wrench
  const Chevron = isOpen ? ChevronDown : ChevronRight
  const heading = (
    <>
      <Chevron size={13} aria-hidden className={cx("shrink-0 text-faint", !canOpen && "invisible")} />
      <Icon size={13} aria-hidden className="shrink-0 text-faint" />
      {!grouped && <span className="shrink-0 text-[12px] text-faint narrow:hidden">{t("acp.tool")}</span>}
      <span className="min-w-0 flex-1 truncate text-start font-mono text-[12px] text-muted" title={title}>
        {escapeHidden(title)}
      </span>
      <ToolStatus status={item.status} />
    </>
  )
  const headingStyle = "flex h-[28px] w-full items-center gap-2 px-3"
  return (
    <div
      data-testid="acp-tool-call-card"
      data-expanded={isOpen}
      className={cx(!grouped && "rounded-[10px] border border-line")}
    >
      {canOpen ? (
        <button
          type="button"
          data-testid="acp-tool-toggle"
          aria-expanded={isOpen}
          // A screen reader reads only this label, and none of the texts inside.
          aria-label={`${isOpen ? t("acp.collapseTool") : t("acp.expandTool")}: ${oneLine(title, maxLabelLength)}, ${t(`acp.${item.status}`)}`}
          onClick={() => setOpen(!isOpen)}
          className={cx(headingStyle, "rounded-[9px] -outline-offset-2 hover:bg-hover")}
        >
          {heading}
        </button>
      ) : (
        <div className={headingStyle}>{heading}</div>
      )}
      {isOpen && <ToolDetails item={item} isGlimpse={override === undefined} />}
    </div>
  )
})

interface ToolDetailsProps {
  item: AcpToolCallItem
  /** Whether the details have opened automatically, and will fold again. Then the end of a long output is enough. */
  isGlimpse: boolean
}

function ToolDetails({ item, isGlimpse }: ToolDetailsProps) {
  const text = commandOf(item) ?? writtenText(item)
  const folder = asText(asRecord(item.input)?.cwd)
  return (
    <div className="flex animate-fade-in flex-col gap-2 px-3 pt-1 pb-2.5">
      {/* The heading truncates a command, and its text can't be copied. Of a file that is written, it has only the name. */}
      {(!isGlimpse || item.status === "pending") && text && (
        <pre
          className={cx(
            "overflow-auto px-2.5 font-mono text-[12px] leading-[1.55] whitespace-pre-wrap wrap-anywhere",
            isGlimpse ? "max-h-[12rem]" : "max-h-[24rem]",
          )}
        >
          <LongText text={escapeHidden(text)} />
          {folder && <span className="text-faint select-none">{`\n(in ${escapeHidden(folder)})`}</span>}
        </pre>
      )}
      {item.error && (
        <p className="rounded-lg bg-danger-soft px-2.5 py-1.5 text-[12px] whitespace-pre-wrap text-danger wrap-anywhere">
          {item.error}
        </p>
      )}
      {item.outputParts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: output has no other identity.
        <ToolOutput key={index} part={part} isGlimpse={isGlimpse} isReason={isStatusCall(item.title)} />
      ))}
    </div>
  )
}

/** Shows a text of which the browser lays out only the lines in view: a megabyte would block the page. */
function LongText({ text }: { text: string }) {
  const sections = text.match(/(?:[^\n]*\n){100}|[\s\S]+/g) ?? []
  if (sections.length < 2) return text
  return sections.map((section, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a section has no other identity.
    <span key={index} className="block [contain-intrinsic-height:auto_1860px] [content-visibility:auto]">
      {section}
    </span>
  ))
}

interface ToolOutputProps {
  part: AcpMessagePart
  isGlimpse: boolean
  /** Whether the text is the gateway's reason for a pause or a fallback, which is translated. A tool's output isn't. */
  isReason: boolean
}

function ToolOutput({ part, isGlimpse, isReason }: ToolOutputProps) {
  if (part.kind !== "markdown") return <AcpMessagePartView part={part} tone="process" />
  return (
    <pre
      data-testid="acp-tool-output-pre"
      className={cx(
        "overflow-auto rounded-lg border border-line bg-surface px-2.5 py-1.5 font-mono text-[12px] leading-[1.55] whitespace-pre-wrap text-muted wrap-anywhere",
        isGlimpse ? "flex max-h-[107px] flex-col-reverse" : "max-h-[24rem]",
      )}
    >
      <span>{isReason ? translateMessage(part.text) : part.text}</span>
    </pre>
  )
}
