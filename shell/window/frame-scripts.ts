import { randomUUID } from "node:crypto"
import { pageServerVariable } from "../../common/dev-server.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { ScriptStart } from "../page/messages.ts"

export const pageBinding = "tessroPageBinding"
export const shellBinding = "tessroShellBinding"
export const shellWorld = "tessro-shell"
export const portName = `tessro-${randomUUID()}`

/**
 * Installs the shell's script in every frame of a session, to run before the frame's own scripts. Some frames already
 * have their document when their session begins: there the script runs immediately.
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
 * Moves the binding into a closure, so that nothing that runs later in the frame can find it. Without a binding, the
 * script has already run, or it is for the world of a frame's own scripts, which needs none.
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
