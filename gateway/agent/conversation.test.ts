import { expect, test } from "vitest"
import { chat, startWithProvider } from "../testing/chat.ts"

test("a model is told which attached files are copies, and what they are called", async () => {
  const { gateway, provider } = await startWithProvider([{ says: [{ text: "Done" }] }])
  const file = (uri: string, name: string, more: object = {}) => ({
    type: "resource_link",
    uri,
    name,
    ...more,
  })
  const _meta = { tarvo: { stagingId: "1" } }
  const prompt = [
    { type: "text", text: "Correct the letter" },
    file("/staged/07c2.txt", "letter.txt", { _meta }),
    file("/home/me/photos", "photos", { _meta, mimeType: "application/x-directory" }),
    // As another editor names a file.
    file("/home/me/notes.txt", "notes.txt"),
  ]
  await gateway.call("acp.create", { sessionKey: chat, cwd: gateway.home })
  await gateway.call("acp.prompt", { sessionKey: chat, messageId: "a", prompt })
  expect(provider.requests[0]!.body.messages[1].content).toMatch(
    /photos\n\[Resource link\] \/home\/me\/notes.txt\n\nThese are copies.*:\n\/staged\/07c2.txt is "letter.txt"\nThe user never/,
  )
})
