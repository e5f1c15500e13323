import { cx } from "./cx.ts"
import { Modal, type ModalProps } from "./modal.tsx"

const widths = { sm: "max-w-[28rem]", md: "max-w-[36rem]", lg: "max-w-[52rem]" }

export interface DialogProps extends ModalProps {
  width?: keyof typeof widths
  closeButton?: boolean
}

export function Dialog({ width = "md", ...rest }: DialogProps) {
  return (
    <Modal
      {...rest}
      className={cx(
        "inset-0 m-auto h-fit max-h-[calc(100vh-4rem)] w-[calc(100vw-2rem)] rounded-xl border data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in",
        widths[width],
      )}
    />
  )
}
