import { expect, test } from "vitest"
import { toolEndedUpdate } from "./updates.ts"

const call = {
  toolCallId: "t",
  name: "exec",
  title: "exec: x",
  kind: "execute" as const,
  input: {},
  locations: [],
}

test.each([
  ["Stopped by the user", true, "Stopped by the user", []],
  ["Exit code: 1\none\ntwo", true, "Exit code: 1", ["one\ntwo"]],
  ["Exit code: 0\none", false, undefined, ["Exit code: 0\none"]],
])("toolEndedUpdate shows each part of %j once, as error or as content", (text, isError, error, output) => {
  const update = toolEndedUpdate(call, [{ type: "text", text }], isError)
  const content = output.map(text => ({ type: "content", content: { type: "text", text } }))
  expect(update).toMatchObject({ content })
  expect(update.error).toBe(error)
})

test("a picture that the agent looked at is no file of the answer", () => {
  const picture = { type: "image" as const, path: "/a/b c.png", mimeType: "image/png" }
  const content = { type: "image", uri: expect.stringMatching(/^file:.*b%20c\.png$/), mimeType: "image/png" }
  expect(toolEndedUpdate(call, [picture], false)).toMatchObject({ content: [{ content }] })
})
