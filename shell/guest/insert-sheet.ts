import type { CDPSession } from "../browser/connect.ts"
import { shellWorld } from "../window/frame-scripts.ts"

const insert = `function (css) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  document.adoptedStyleSheets.push(sheet)
}`

/** From the shell's own world: the page's policy is no matter there. */
export async function insertSheet(session: CDPSession, frameId: string, css: string): Promise<void> {
  const { exceptionDetails } = await session
    .send("Page.createIsolatedWorld", { frameId, worldName: shellWorld })
    .then(({ executionContextId }) =>
      session.send("Runtime.callFunctionOn", {
        executionContextId,
        functionDeclaration: insert,
        arguments: [{ value: css }],
      }),
    )
    // The document has gone meanwhile.
    .catch(() => ({ exceptionDetails: undefined }))
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
}
