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
  /** Called when the user wants to close it: with Escape, a click outside, or the close button. */
  onClose: () => void
  title: ReactNode
  description?: ReactNode
  children?: ReactNode
  /** Buttons below the content, which stay in view while the content scrolls. */
  footer?: ReactNode
  /** Set while a click outside mustn't close it, since something was typed or is in progress. */
  ignoresOutsideClick?: boolean
  /** Whether an element in it handles the Escape key itself. */
  handlesEscape?: (target: EventTarget | null) => boolean
  /** Sets the first focus. By default the first field or button gets it, and a button then shows its tooltip. */
  initialFocus?: (panel: HTMLElement) => void
  /** Set if the content isn't in the page's language. */
  lang?: string
  "data-testid"?: string
}

interface FrameProps extends ModalProps {
  className: string
  closeButton?: boolean
  /** The content reaches the edges, and has its own heading and close button. */
  flush?: boolean
}

/** What dialogs and side sheets have in common. */
export function Modal({
  open,
  onClose,
  initialFocus,
  ignoresOutsideClick = false,
  handlesEscape = hasSearchText,
  className,
  flush = false,
  closeButton = !flush,
  ...content
}: FrameProps) {
  const { title, description, children, footer, ...rest } = useLastShown(open, content)
  const { t } = useTranslation("common")
  const focus = useFocusReturn()
  const heading = useRef<HTMLElement>(null)
  /** Set for the second click of the double click that opened the dialog: it lands outside. */
  const isSecondPress = useRef(false)
  return (
    <Radix.Root key={useOpenCount(open)} open={open} onOpenChange={next => next || onClose()}>
      <Radix.Portal>
        <Radix.Overlay
          onMouseDown={event => {
            isSecondPress.current = event.detail > 1
            // This click would take the focus from the first field.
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
            // The focus goes to a button, and screen readers would announce nothing else.
            announce([...heading.current!.children].map(({ textContent }) => textContent).join(". "))
            if (!initialFocus) return
            event.preventDefault()
            initialFocus(event.target as HTMLElement)
          }}
          onCloseAutoFocus={focus.giveBack}
          onEscapeKeyDown={event => handlesEscape(event.target) && event.preventDefault()}
          onInteractOutside={event => {
            const isToast = (event.target as Element | null)?.closest("[data-sonner-toaster]")
            if (ignoresOutsideClick || isToast || isSecondPress.current) event.preventDefault()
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
          {/* Last in the document, so that the first focus goes to the content. */}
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

/** Whether the key belongs to a search field with text in it, which the first Escape clears. */
const hasSearchText = (target: EventTarget | null) =>
  target instanceof HTMLInputElement && target.role === "searchbox" && target.value !== ""

/** Keeps the last content while the dialog fades out, even if its caller has cleared it already. */
function useLastShown<T>(open: boolean, content: T): T {
  const last = useRef(content)
  useEffect(() => {
    if (open) last.current = content
  })
  return open ? content : last.current
}

/** Counts the openings. As the dialog's key, the count gives it a first focus, even if it reopens while fading out. */
function useOpenCount(open: boolean): number {
  const [state, setState] = useState({ open, openCount: 0 })
  if (state.open !== open) setState({ open, openCount: state.openCount + (open ? 1 : 0) })
  return state.openCount
}
