import { cx } from "./cx.ts"
import { Modal, type ModalProps } from "./modal.tsx"

interface SideSheetProps extends ModalProps {
  /** For a document: the sheet takes most of the window. The content reaches its edges and has a heading of its own. */
  wide?: boolean
  /** Wider than usual, for rows with buttons. */
  roomy?: boolean
}

/** A panel at the window's right edge, for details that need more height than a dialog. */
export function SideSheet({ wide = false, roomy = false, ...rest }: SideSheetProps) {
  return (
    <Modal
      {...rest}
      flush={wide}
      className={cx(
        "inset-y-0 right-0 border-l data-[state=closed]:animate-slide-out data-[state=open]:animate-slide-in",
        wide ? "w-[70vw] max-w-[1100px]" : "max-w-[calc(100vw-3rem)]",
        !wide && (roomy ? "w-[40rem]" : "w-[30rem]"),
      )}
    />
  )
}
