import { killTreeNow } from "./process-tree.ts"

interface Child {
  readonly pid?: number
  once(event: "exit" | "error", listener: () => void): unknown
}

const liveChildren = new Set<Child>()

/** Kills a child when the application exits, even a frozen child after an uncaught error. */
export function endWithApplication(child: Child): void {
  if (liveChildren.size === 0) process.on("exit", killLiveChildren)
  liveChildren.add(child)
  const forget = () => {
    liveChildren.delete(child)
    if (liveChildren.size === 0) process.off("exit", killLiveChildren)
  }
  child.once("exit", forget)
  child.once("error", forget)
}

function killLiveChildren(): void {
  for (const { pid } of liveChildren) if (pid) killTreeNow(pid)
}
