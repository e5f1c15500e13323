import type { CDPSession } from "../browser/connect.ts"
import { session as sessions } from "../session/session.ts"
import { FrameElement } from "./frame-element.ts"
import { SandboxedFrame } from "./sandboxed-frame.ts"

/**
 * Recognises a frame that the page itself has made for an untrusted page, without `tessro-guest`. The frame's
 * attributes name the URL and the partition, and only the page can write them. Such a frame stays at its URL.
 */
export async function findPlainFrame(
  session: CDPSession,
  frameId: string,
  address: string,
): Promise<SandboxedFrame | undefined> {
  const { frameTree } = await session.send("Page.getFrameTree")
  if (!frameTree.childFrames?.some(({ frame }) => frame.id === frameId)) return undefined
  const { backendNodeId } = await session.send("DOM.getFrameOwner", { frameId })
  const { node } = await session.send("DOM.describeNode", { backendNodeId })
  const { src, partition } = toRecord(node.attributes)
  if (!src || !partition || URL.parse(src)?.href !== address) return undefined

  const { object } = await session.send("DOM.resolveNode", { backendNodeId })
  const element = new FrameElement(session, frameId, object.objectId!)
  let isFilled = false
  return new SandboxedFrame(element, {
    session: sessions.fromPartition(partition),
    isGuest: false,
    mayNavigate() {
      const isFirst = !isFilled
      isFilled = true
      return isFirst
    },
    mayInnerFrameNavigate: () => false,
    onFailure: () => element.dispatch("did-fail-load"),
    onOutsideUrl() {},
    onProcess(session) {
      session.on("Inspector.targetCrashed", () => element.dispatch("process-gone"))
      session.send("Inspector.enable").catch(() => {})
    },
  })
}

/** Converts a list in which each name is followed by its value. */
function toRecord(attributes: string[] = []): Record<string, string | undefined> {
  const record: Record<string, string | undefined> = {}
  for (let place = 0; place < attributes.length; place += 2) {
    record[attributes[place]!] = attributes[place + 1]
  }
  return record
}
