import { cx } from "./cx.ts"
import { Modal, type ModalProps } from "./modal.tsx"

const widths = { sm: "max-w-[28rem]", md: "max-w-[36rem]", lg: "max-w-[52rem]" }

interface DialogProps extends ModalProps {
  width?: keyof typeof widths
  closeButton?: boolean
  /** Set if parts of the content come and go. The top then stays in place, so nothing moves away from the pointer. */
  hasFixedTop?: boolean
}

export function Dialog({ width = "md", hasFixedTop, ...rest }: DialogProps) {
  return (
    <Modal
      {...rest}
      className={cx(
        "inset-0 mx-auto h-fit w-[calc(100vw-2rem)] rounded-xl border flat:my-auto flat:max-h-[calc(100vh-1rem)] data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in",
        hasFixedTop ? "mt-[6vh] max-h-[88vh]" : "my-auto max-h-[calc(100vh-4rem)]",
        widths[width],
      )}
    />
  )
}
