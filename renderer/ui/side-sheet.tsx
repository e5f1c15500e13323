import { Modal, type ModalProps } from "./modal.tsx"

/** A panel at the window's right edge, for details that need more height than a dialog. */
export function SideSheet(props: ModalProps) {
  return (
    <Modal
      {...props}
      className="inset-y-0 right-0 w-[30rem] max-w-[calc(100vw-3rem)] border-l data-[state=closed]:animate-slide-out data-[state=open]:animate-slide-in"
    />
  )
}
