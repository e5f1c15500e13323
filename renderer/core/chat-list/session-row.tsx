import { Pencil, Trash2 } from "lucide-react"
import { type MouseEvent, memo, useRef } from "react"
import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import type { HistoryActions } from "./history-actions.ts"
import { openSession } from "./open-session.ts"
import { RenameField } from "./rename-field.tsx"
import { WaitingMark } from "./waiting-mark.tsx"

interface SessionRowProps {
  sessionKey: string
  title: string
  agent: string
  current: boolean
  renaming: boolean
  /** False until the row has come into view: the buttons are slow to render, and most rows of a long list never do. */
  hasButtons: boolean
  actions: HistoryActions
}

/** Pixels. The same for all rows. */
export const rowHeight = 27

/** Looks the row up each time, since a chat that moves to another heading gets a new element. */
export const findRow = (sessionKey: string) =>
  document.querySelector<HTMLElement>(`[data-testid="${CSS.escape(`sidebar-session-${sessionKey}`)}"]`)

export const SessionRow = memo(function SessionRow(props: SessionRowProps) {
  const { sessionKey, title, agent, current, renaming, hasButtons, actions } = props
  const field = useRef<HTMLLIElement>(null)

  if (renaming) {
    const endRenaming = () => {
      // The user may have moved the focus while the name was being saved.
      const hadFocus = field.current?.contains(document.activeElement)
      flushSync(() => actions.endRenaming(sessionKey))
      if (hadFocus) findRow(sessionKey)?.focus()
    }
    return (
      // The key forces a new element, so that `useArrowKeys` notices that the entry and its buttons are gone.
      <li key="renaming" ref={field} style={{ height: rowHeight }}>
        <RenameField sessionKey={sessionKey} title={title} onEnd={endRenaming} />
      </li>
    )
  }
  return (
    <li data-entry style={{ height: rowHeight }} className="group/row relative">
      <button
        type="button"
        tabIndex={-1}
        data-testid={`sidebar-session-${sessionKey}`}
        aria-current={current ? "page" : undefined}
        onClick={() => openSession(sessionKey)}
        onDoubleClick={() => actions.rename(sessionKey)}
        className="flex size-full items-center gap-1.5 rounded-lg px-[9px] text-left text-[13px] text-muted -outline-offset-2 hover:bg-hover active:bg-press group-hover/row:pr-[54px] group-has-focus-visible/row:pr-[54px] aria-[current]:bg-accent-soft aria-[current]:font-medium aria-[current]:text-ink"
      >
        <span dir="auto" className="min-w-0 flex-1 truncate" title={title}>
          {title}
        </span>
        {!current && <WaitingMark includesChat={key => key === sessionKey} />}
        <span
          className={cx(
            "max-w-[72px] shrink-0 truncate rounded bg-ink/3 px-1 font-normal text-[10.5px] leading-[15px] group-hover/row:hidden group-has-focus-visible/row:hidden",
            current ? "text-muted" : "text-faint",
          )}
        >
          {agent}
        </span>
      </button>
      {hasButtons && <RowButtons sessionKey={sessionKey} title={title} current={current} actions={actions} />}
    </li>
  )
})

/** Gives the buttons their row's `tabIndex`: they render later, when the row may already be the list's tab stop. */
function copyRowTabIndex(buttons: HTMLElement | null) {
  if (!buttons) return
  const row = buttons.previousElementSibling as HTMLElement
  for (const button of buttons.querySelectorAll("button")) button.tabIndex = row.tabIndex
}

function RowButtons({
  sessionKey,
  title,
  current,
  actions,
}: Pick<SessionRowProps, "sessionKey" | "title" | "current" | "actions">) {
  const { t } = useTranslation("common")
  /**
   * Opens the chat instead when its invisible buttons are tapped: touch has no hover that would show them, and the chat
   * could be deleted by accident.
   */
  const openByTouch = (event: MouseEvent) => {
    if (current || (event.nativeEvent as PointerEvent).pointerType !== "touch") return
    event.stopPropagation()
    openSession(sessionKey)
  }
  return (
    <span
      ref={copyRowTabIndex}
      onClickCapture={openByTouch}
      className="absolute inset-y-0 right-[5px] flex items-center opacity-0 group-hover/row:opacity-100 group-has-focus-visible/row:opacity-100"
    >
      <Button
        variant="ghost"
        size="icon-sm"
        tabIndex={-1}
        aria-label={`${t("sidebar.renameSession")}: ${title}`}
        onClick={() => actions.rename(sessionKey)}
      >
        <Pencil size={13} aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="icon-sm"
        tabIndex={-1}
        data-testid={`sidebar-session-delete-${sessionKey}`}
        aria-label={`${t("sidebar.deleteSession")}: ${title}`}
        onClick={() => actions.askToDeleteSession({ key: sessionKey, label: title })}
      >
        <Trash2 size={13} aria-hidden />
      </Button>
    </span>
  )
}
