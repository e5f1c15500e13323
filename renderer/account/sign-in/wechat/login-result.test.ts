import { expect, test } from "vitest"
import { readWechatResult } from "./login-result.ts"

const wechatUser = { status: "PHONE_BIND_REQUIRED", authTicket: "ticket" }

test.each([
  ["not scanned yet", { code: 601 }, { kind: "waiting" }],
  ["nothing to say", {}, { kind: "waiting" }],
  ["done, but the key is still to come", { code: 200, data: null }, { kind: "waiting" }],
  ["a phone is missing", { code: "601", data: wechatUser }, { kind: "bind", wechatUser }],
  [
    "no account",
    { code: 200, data: { bindRequired: "1" } },
    { kind: "unbound", message: "微信未绑定系统账号" },
  ],
  [
    "a key",
    { code: 200, data: { apiKey: "key" } },
    { kind: "signed-in", answer: { code: 200, data: { apiKey: "key" } } },
  ],
])("%s", (_, answer, result) => expect(readWechatResult(answer)).toEqual(result))

test("a refusal is told in the platform's words", () => {
  expect(() => readWechatResult({ code: 500, msg: " 已停用 " })).toThrow("已停用")
})
