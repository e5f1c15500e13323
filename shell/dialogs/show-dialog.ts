import { type OverlayRequest, openOverlay } from "../window/open-overlay.ts"
import type { OpenOverlay } from "../window/overlays.ts"

/**
 * Shows a dialog until `answerTo` returns a result for one of its messages. If the dialog disappears with its page or
 * window, the result is `canceled`.
 */
export function showDialog<Message, Answer>(
  request: OverlayRequest,
  canceled: Answer,
  answerTo: (message: Message, dialog: OpenOverlay) => Answer | undefined | Promise<Answer | undefined>,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const dialog = openOverlay(request, {
      async onMessage(message) {
        try {
          const response = await answerTo(message, dialog)
          if (response === undefined) return
          resolve(response)
        } catch (error) {
          reject(error)
        }
        dialog.close()
      },
      onGone: () => resolve(canceled),
      onFailure: reject,
    })
  })
}
