import { randomUUID } from "node:crypto"
import { pageServerVariable } from "../../common/development.ts"
import type { CDPSession } from "../browser/connect.ts"
import type { ScriptStart } from "../page/messages.ts"

export const pageBinding = "tessroPageBinding"
export const shellBinding = "tessroShellBinding"
export const shellWorld = "tessro-shell"
export const portName = `tessro-${randomUUID()}`

/** Puts the shell's script into every frame of a session, ahead of the frame's own scripts. */
export function installFrameScripts(session: CDPSession, script: string, canAsk: boolean): Promise<unknown> {
  return Promise.all([
    session.send("Page.enable"),
    session.send("Runtime.enable"),
    session.send("Runtime.addBinding", { name: pageBinding }),
    session.send("Runtime.addBinding", { name: shellBinding, executionContextName: shellWorld }),
    session.send("Page.addScriptToEvaluateOnNewDocument", {
      source: wrap(script, pageBinding, { world: "page", canAsk }),
    }),
    session.send("Page.addScriptToEvaluateOnNewDocument", {
      source: wrap(script, shellBinding, { world: "shell", canAsk }),
      worldName: shellWorld,
    }),
  ])
}

/** The binding moves into a closure: whatever runs in the frame after this can't find it. */
function wrap(script: string, binding: string, frame: Pick<ScriptStart, "world" | "canAsk">): string {
  const { NODE_ENV, [pageServerVariable]: pageServer } = process.env
  const start: Omit<ScriptStart, "post"> = {
    ...frame,
    portName,
    platform: process.platform,
    env: { NODE_ENV, [pageServerVariable]: pageServer },
  }
  return `{
  const post = globalThis.${binding}
  delete globalThis.${binding}
  if (post) ((shellStart) => {${script}
})({ ...${JSON.stringify(start)}, post })
}`
}
