import type { CDPSession } from "../browser/connect.ts"
import { shellWorld } from "../window/frame-scripts.ts"

const insert = `function (css) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  document.adoptedStyleSheets.push(sheet)
}`

/**
 * Adds a style sheet to an untrusted page. Uses the shell's isolated world, where the page's content security policy
 * doesn't apply.
 */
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
    // The document is gone.
    .catch(() => ({ exceptionDetails: undefined }))
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
}
