import { randomUUID } from "node:crypto"
import { pageServerVariable } from "../../common/development.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { ScriptStart } from "../page/messages.ts"

export const pageBinding = "tessroPageBinding"
export const shellBinding = "tessroShellBinding"
export const shellWorld = "tessro-shell"
export const portName = `tessro-${randomUUID()}`

/**
 * Puts the shell's script into every frame of a session, ahead of the frame's own scripts. Some frames have their
 * document already when their session begins: there it runs at once.
 */
export function installFrameScripts(
  session: CDPSession,
  script: string,
  kind: "window" | "frame" | "guest",
): Promise<unknown> {
  const isWindow = kind === "window"
  const isGuest = kind === "guest"
  const runImmediately = !isWindow
  return Promise.all([
    session.send("Page.enable"),
    session.send("Runtime.enable"),
    isWindow && session.send("Runtime.addBinding", { name: pageBinding }),
    session.send("Runtime.addBinding", { name: shellBinding, executionContextName: shellWorld }),
    session.send("Page.addScriptToEvaluateOnNewDocument", {
      source: wrap(script, pageBinding, { world: "page", isGuest }),
      runImmediately,
    }),
    session.send("Page.addScriptToEvaluateOnNewDocument", {
      source: wrap(script, shellBinding, { world: "shell", isGuest }),
      worldName: shellWorld,
      runImmediately,
    }),
  ])
}

/**
 * The binding moves into a closure: whatever runs in the frame after this can't find it. Without one the script has
 * run already, or it is for the page of a frame, which needs none.
 */
function wrap(script: string, binding: string, frame: Pick<ScriptStart, "world" | "isGuest">): string {
  const { NODE_ENV, [pageServerVariable]: pageServer } = process.env
  const start: Omit<ScriptStart, "post"> = {
    ...frame,
    portName,
    platform: process.platform,
    env: { NODE_ENV, [pageServerVariable]: pageServer },
  }
  const isDue = frame.world === "page" ? "post || window !== window.top" : "post"
  return `{
  const post = globalThis.${binding}
  delete globalThis.${binding}
  if (${isDue}) ((shellStart) => {${script}
})({ ...${JSON.stringify(start)}, post })
}`
}
