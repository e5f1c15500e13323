import { X } from "lucide-react"
import { Dialog as Radix } from "radix-ui"
import { type ReactNode, useEffect, useRef, useState } from "react"
import { useTranslation } from "react-i18next"
import { announce } from "./announce.ts"
import { Button } from "./button.tsx"
import { cx } from "./cx.ts"
import { useFocusReturn } from "./focus-return.ts"

export interface ModalProps {
  open: boolean
  /** The user wants it closed: by Escape, by a press outside or by the close button. */
  onClose: () => void
  title: ReactNode
  description?: ReactNode
  children?: ReactNode
  /** Buttons below the content; they stay in view while the content scrolls. */
  footer?: ReactNode
  /** A press outside leaves it open: something was typed or is going on. */
  holdsWork?: boolean
  /** Something in it wants an Escape for itself. */
  keepsEscape?: (target: EventTarget | null) => boolean
  /** Moves the first focus; without it, it goes to the first field or button, which shows its tooltip at once. */
  initialFocus?: (panel: HTMLElement) => void
  /** When it isn't that of the page. */
  lang?: string
  "data-testid"?: string
}

interface FrameProps extends ModalProps {
  className: string
  closeButton?: boolean
  /** The content reaches the edges and brings its own heading and close button. */
  flush?: boolean
}

/** What dialog and side sheet share. */
export function Modal({
  open,
  onClose,
  initialFocus,
  holdsWork = false,
  keepsEscape = isSearching,
  className,
  flush = false,
  closeButton = !flush,
  ...content
}: FrameProps) {
  const { title, description, children, footer, ...rest } = useLastShown(open, content)
  const { t } = useTranslation("common")
  const focus = useFocusReturn()
  const heading = useRef<HTMLElement>(null)
  /** The second press of the double click that opened it lands outside. */
  const isSecondPress = useRef(false)
  return (
    <Radix.Root key={useOpenings(open)} open={open} onOpenChange={next => next || onClose()}>
      <Radix.Portal>
        <Radix.Overlay
          onMouseDown={event => {
            isSecondPress.current = event.detail > 1
            // It would take the focus from the first field.
            if (isSecondPress.current) event.preventDefault()
          }}
          className="fixed inset-0 z-40 bg-black/30 data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in dark:bg-black/50"
        />
        <Radix.Content
          {...rest}
          inert={!open}
          {...(!description && { "aria-describedby": undefined })}
          onOpenAutoFocus={event => {
            focus.remember()
            // The focus goes to a button, which is all that a screen reader would say.
            announce([...heading.current!.children].map(({ textContent }) => textContent).join(". "))
            if (!initialFocus) return
            event.preventDefault()
            initialFocus(event.target as HTMLElement)
          }}
          onCloseAutoFocus={focus.giveBack}
          onEscapeKeyDown={event => keepsEscape(event.target) && event.preventDefault()}
          onInteractOutside={event => {
            const isToast = (event.target as Element | null)?.closest("[data-sonner-toaster]")
            if (holdsWork || isToast || isSecondPress.current) event.preventDefault()
          }}
          className={cx(
            "fixed z-40 flex flex-col border-line bg-surface shadow-card outline-none",
            className,
          )}
        >
          <header
            ref={heading}
            className={cx(
              flush ? "sr-only" : "max-h-[60vh] shrink-0 overflow-y-auto pt-4 pb-1 pl-5 wrap-anywhere",
              closeButton ? "pr-12" : "pr-5",
            )}
          >
            <Radix.Title className="text-[16px] font-semibold">{title}</Radix.Title>
            {description && (
              <Radix.Description className="mt-1 text-pretty text-[13px] whitespace-pre-line text-muted">
                {description}
              </Radix.Description>
            )}
          </header>
          {children && (
            <div className={cx("min-h-0 flex-1", !flush && "cut-line overflow-y-auto px-5 py-3")}>
              {children}
            </div>
          )}
          {footer && <footer className="flex justify-end gap-2 px-5 pt-3 pb-4">{footer}</footer>}
          {/* Last, so that the first focus goes to the content. */}
          {closeButton && (
            <div className="absolute top-3 right-3">
              <Button
                variant="ghost"
                size="icon"
                aria-label={t("actions.close", { lng: content.lang })}
                onClick={onClose}
              >
                <X size={16} aria-hidden />
              </Button>
            </div>
          )}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

/** The first Escape is for the search, which it empties. */
const isSearching = (target: EventTarget | null) =>
  target instanceof HTMLInputElement && target.role === "searchbox" && target.value !== ""

/** A dialog that fades out keeps what it showed, even when its caller has cleared that already. */
function useLastShown<T>(open: boolean, content: T): T {
  const last = useRef(content)
  useEffect(() => {
    if (open) last.current = content
  })
  return open ? content : last.current
}

/** Counts how often it was opened. One that is opened again while it still fades out is a new one, with a first focus. */
function useOpenings(open: boolean): number {
  const [state, setState] = useState({ open, openings: 0 })
  if (state.open !== open) setState({ open, openings: state.openings + (open ? 1 : 0) })
  return state.openings
}
