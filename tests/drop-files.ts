import type { Locator } from "playwright-core"

/** Drops files, as if they were dragged from another program. */
export async function dropFiles(target: Locator, ...files: string[]): Promise<void> {
  const { x, y } = (await target.boundingBox())!
  const session = await target.page().context().newCDPSession(target.page())
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { type, x: x + 5, y: y + 5, data })
  }
}
